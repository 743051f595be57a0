#pragma once
#include "script/tokens/describe_rows.h"

#include <string>

// A field of a token as the script list writes it, and the dialogs that change it.

namespace canvora {

std::string field_row_text(const DescribeRow& field, const FieldValue& value);      // "Radius: 2.500000"

// The numbers that may be typed: within the row's range, the command's, and what the field can hold.
FieldRange editable_range(const DescribeRow& field);

// Returns true when the user has given a value that is to be stored. Rows of plain data have no dialog.
bool edit_field_value(const DescribeRow& field, FieldValue& value);

}  // namespace canvora
