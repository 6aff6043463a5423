// The look of buttons, boxes, edits, lists, bars and menus: flat, with thin lines and one colour that draws the eye.
//
// Drawn by hand on top of the toolkit's plain style, which still measures and places everything that is not named here.
#pragma once

#include <QElapsedTimer>
#include <QProxyStyle>

class UiStyle : public QProxyStyle
{
public:
    UiStyle ();

    void drawPrimitive (PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                        const QWidget* widget) const override;
    void drawControl (ControlElement element, const QStyleOption* option, QPainter* painter,
                      const QWidget* widget) const override;
    void drawComplexControl (ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                             const QWidget* widget) const override;
    QRect subControlRect (ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                          const QWidget* widget) const override;
    QRect subElementRect (SubElement element, const QStyleOption* option, const QWidget* widget) const override;
    QSize sizeFromContents (ContentsType type, const QStyleOption* option, const QSize& size,
                            const QWidget* widget) const override;
    int pixelMetric (PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    int styleHint (StyleHint hint, const QStyleOption* option, const QWidget* widget,
                   QStyleHintReturn* data) const override;

    // The wheel moves the page. Where that is in sight as a whole, it changes the value of the control that the user is
    // in, not of those that the mouse happens to be on.
    // Fields of one line keep to it, whatever is pasted.
    using QProxyStyle::polish;
    void polish (QWidget* widget) override;
    bool eventFilter (QObject* object, QEvent* event) override;

private:
    bool isInSearch (QWidget& control, const QKeyEvent& key);

    const QWidget* searched_ = nullptr; // the list in which somebody types a name
    QString search_;
    QElapsedTimer sinceLetter_;
};
