#include "dialogs/CmFontDlg.h"

#include "base/CuText.h"
#include "drawing/CuDrawing.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/fonts.h"
#include "platform/ui/text.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QFontDatabase>
#include <QFontInfo>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QSpinBox>
#include <QVBoxLayout>

#include <algorithm>
#include <cstdlib>

namespace
{
constexpr int usualPoints = 10, boldWeight = 700, plainWeight = 400;
}

CmFontDlg::CmFontDlg (QWidget* owner, CwSFontDlgArgs& arguments)
    : UiFrameDialog (owner, {std::string (CuPickText ({"Schriftart auswählen", "Choose a font"})), {}, {}, {}}),
      arguments_ (arguments),
      start_ (arguments.start.value_or (CwSFontDlgArgs::Font {.height = CwSFontDlgArgs::HeightOf (usualPoints)})),
      color_ (start_.color)
{
}

void CmFontDlg::makeContent ()
{
    content_ = new QWidget (this);
    auto* const grid = new QGridLayout (content_);
    grid->setContentsMargins (0, 0, 0, 0);
    grid->setHorizontalSpacing (12);
    grid->setVerticalSpacing (8);

    const auto addLabel = [&] (const CuText& text, QWidget* buddy)
    {
        auto* const label = new QLabel (platform::toQt (CuPickText (text)));
        label->setBuddy (buddy);
        buddy->setAccessibleName (platform::toQt (CuWithoutMnemonic (CuPickText (text))));
        return label;
    };
    faces_ = new UiReportList;
    faces_->setHeaderHidden (true);
    for (const QString& face : QFontDatabase::families ())
        faces_->add (platform::fromQt (face));
    grid->addWidget (addLabel ({"&Schriftart:", "&Font:"}, faces_), 0, 0);
    grid->addWidget (faces_, 1, 0);
    grid->setColumnStretch (0, 1);
    grid->setRowStretch (1, 1);

    auto* const styles = new QVBoxLayout;
    styles->setSpacing (8);
    size_ = new QSpinBox;
    size_->setRange (1, 999);
    const int points = CwSFontDlgArgs::PointsOf (-std::abs (start_.height));
    size_->setValue (points > 0 ? points : usualPoints);
    grid->addWidget (addLabel ({"S&chriftgrad:", "&Size:"}, size_), 0, 1);
    styles->addWidget (size_);
    const auto addBox = [&] (const CuText& text, bool isOn)
    {
        auto* const box = new QCheckBox (platform::toQt (CuPickText (text)));
        box->setChecked (isOn);
        connect (box, &QCheckBox::toggled, this, [this] { showExample (); });
        styles->addWidget (box);
        return box;
    };
    bold_ = addBox ({"&Fett", "&Bold"}, start_.weight >= boldWeight);
    italic_ = addBox ({"&Kursiv", "&Italic"}, start_.italic);
    underline_ = addBox ({"&Unterstrichen", "&Underlined"}, start_.underline);
    strikeOut_ = addBox ({"&Durchgestrichen", "S&truck out"}, start_.strikeOut);
    colorButton_ = new QPushButton (platform::toQt (CuPickText ({"Fa&rbe...", "Co&lor..."})));
    styles->addWidget (colorButton_);
    styles->addStretch ();
    grid->addLayout (styles, 1, 1);

    example_ = new QLabel (platform::toQt (CuPickText ({"AaBbYyZz 123 ÄÖÜß", "AaBbYyZz 123"})));
    example_->setAlignment (Qt::AlignCenter);
    example_->setFrameShape (QFrame::StyledPanel);
    example_->setAutoFillBackground (true);
    example_->setBackgroundRole (QPalette::Base);
    example_->setFixedHeight (72);
    example_->setSizePolicy (QSizePolicy::Ignored, QSizePolicy::Fixed);
    grid->addWidget (example_, 2, 0, 1, 2);

    // For a face that this machine lacks, the one that is shown in its place.
    const QFont start = start_.face.empty () ? font () : platform::fontFrom ({start_.face});
    QList<QTreeWidgetItem*> known;
    for (const QString& face : {start.family (), QFontInfo (start).family ()})
        known += faces_->findItems (face, Qt::MatchFixedString);
    faces_->setCurrentItem (known.isEmpty () ? faces_->root () : known.front ());
    faces_->scrollToItem (faces_->currentItem (), QAbstractItemView::PositionAtCenter);
    faces_->selected = [this] (const UiTreeItem*) { showExample (); };
    connect (size_, &QSpinBox::valueChanged, this, [this] { showExample (); });
    connect (colorButton_, &QPushButton::clicked, this, [this] { chooseColor (); });
    showExample ();
}

void CmFontDlg::placeContent (const QRect& place)
{
    content_->setGeometry (place);
}

QWidget* CmFontDlg::mainControl () const
{
    return faces_;
}

void CmFontDlg::chooseColor ()
{
    const QColor color =
        QColorDialog::getColor (CuStuff::ColorFrom (color_), this, {}, QColorDialog::DontUseNativeDialog);
    if (!color.isValid ())
        return;
    color_ = CuStuff::ColorNumber (color);
    showExample ();
}

CwSFontDlgArgs::Font CmFontDlg::chosen () const
{
    const bool isStillBold = bold_->isChecked () == (start_.weight >= boldWeight) && start_.weight != 0;
    return {.face = faces_->current () ? faces_->current ()->text () : start_.face,
            .height = CwSFontDlgArgs::HeightOf (size_->value ()),
            .weight = isStillBold           ? start_.weight
                      : bold_->isChecked () ? boldWeight
                                            : plainWeight,
            .width = start_.width,
            .italic = italic_->isChecked (),
            .underline = underline_->isChecked (),
            .strikeOut = strikeOut_->isChecked (),
            .color = color_};
}

void CmFontDlg::showExample ()
{
    const CwSFontDlgArgs::Font wanted = chosen ();
    QFont font (platform::toQt (wanted.face));
    font.setPixelSize (std::max (-wanted.height, 1));
    font.setBold (wanted.weight >= boldWeight);
    font.setItalic (wanted.italic);
    font.setUnderline (wanted.underline);
    font.setStrikeOut (wanted.strikeOut);
    example_->setFont (font);
    QPalette palette = example_->palette ();
    palette.setColor (QPalette::WindowText, CuStuff::ColorFrom (wanted.color));
    example_->setPalette (palette);
}

std::string CmFontDlg::takeChoice ()
{
    arguments_.chosen = chosen ();
    return {};
}
