// The border between two panes, which the user drags. While he does, a bar shows where it would go; the panes move when
// he lets go.
#pragma once

#include <QRubberBand>

class CDragBar : public QWidget
{
public:
    // Moves inside the window around it: up and down between an upper and a lower pane (Qt::Vertical), else left and
    // right. It keeps its distance from both ends. With `escapeCancels`, Escape leaves the panes as they are.
    CDragBar (QWidget* parent, Qt::Orientation moves, int id, int minimum, int minimumFar, bool escapeCancels = true);

protected:
    virtual void OnDragged (int, int) {} // the id, and the new place of the bar's upper or left edge

    void mousePressEvent (QMouseEvent* event) override;
    void mouseMoveEvent (QMouseEvent* event) override;
    void mouseReleaseEvent (QMouseEvent* event) override;
    void keyPressEvent (QKeyEvent* event) override;
    void hideEvent (QHideEvent* event) override;

private:
    int Along (QPoint place) const { return moves_ == Qt::Vertical ? place.y () : place.x (); }
    int Tracked (const QMouseEvent& event) const;
    void ShowBar ();
    void Stop ();

    const Qt::Orientation moves_;
    const int id_, minimum_, minimumFar_;
    const bool escapeCancels_;
    bool isDragging_ = false;
    int grab_ = 0, position_ = 0;
    QRubberBand bar_;
};
