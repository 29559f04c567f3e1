#include "panel/editor/FaceplateView.h"

namespace wrenamp
{

FaceplateView::FaceplateView (AmpProcessor&) {}

} // namespace wrenamp
