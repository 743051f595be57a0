#include "brush/register_brush.h"

#include "brush/brush_values.h"
#include "brush/expressions.h"

namespace canvora {

void register_brush()
{
    register_expression_commands();
    (void)use_brush_variant({});
}

}  // namespace canvora
