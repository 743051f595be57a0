/*
 * Turns a stored dialog description into a plan and gives its parts their rectangles. Placing is
 * recursive: a block stacks rows, groups and columns, which in turn hold blocks, while one cursor
 * runs through the flat list of parts. Contents are laid out from (0, 0) and moved by the caller
 * once their place is known. The bottom buttons come last, because they need the final width and
 * the lowest edge of the contents. Texts are measured in the current port, so its font must be set
 * beforehand.
 */
#include "platform/dialogs/dialog_plan.h"

#include "platform/base/bytes.h"
#include "platform/controls/menus.h"
#include "platform/controls/text_lines.h"
#include "platform/drawing/drawing.h"

#include <algorithm>

namespace canvora {

std::optional<DialogPlan> read_dialog_plan(std::span<const uint8_t> stored)
{
    ByteReader in{stored};
    DialogPlan plan;
    plan.proc = read_i16(in);
    plan.visible = read_u8(in);
    plan.close_box = read_u8(in);
    plan.width = read_i16(in);
    plan.height = read_i16(in);
    plan.default_item = read_i16(in);
    plan.cancel_item = read_i16(in);
    plan.title = read_text(in);
    const int count = read_u16(in);
    // A failed read ends the loop, so a count larger than the data holds does not run on to its
    // end.
    for (int i = 0; i < count && !in.failed; ++i) {
        DialogPart part;
        part.kind = PartKind(read_u8(in));
        part.flags = read_u8(in);
        part.item = read_i16(in);
        part.top = read_i16(in);
        part.left = read_i16(in);
        part.height = read_i16(in);
        part.width = read_i16(in);
        part.resource = read_i16(in);
        part.text = read_text(in);
        // add_item grows the dialog's items up to this number, so the bound keeps that list small.
        // 0 passes: such a part gets a place but no item.
        if (part.item < 0 || part.item > 999)
            return std::nullopt;
        plan.parts.push_back(std::move(part));
    }
    // A loop cut short by a failed read ends like a finished one, so the flag is tested again
    // here. A size of 0 passes and is filled in by place_parts.
    if (in.failed || plan.width < 0 || plan.height < 0)
        return std::nullopt;
    return plan;
}

namespace {

constexpr int side_margin = 16, bottom_margin = 12, label_gap = 8, item_gap = 12;
constexpr int row_gap = 10, toggle_gap = 8, group_gap = 12, heading_gap = 3;
constexpr int group_top = 16, group_side = 14, title_rise = 6;
constexpr int long_dialog = 240;        // contents above this get a line over the buttons

struct Size {
    int height = 0, width = 0;
};

struct Measured {
    Size size;
    int baseline = -1;          // from the top; none for pictures and lists
};

// Gives 0 without a menu; the popup then falls back to its least width of 60.
int widest_menu_item(int16_t id)
{
    int width = 0;
    if (const auto menu = copy_menu_resource(id)) {
        for (const MenuItem& item : menu->items)
            width = std::max(width, mtb_string_width(item.text));
    }
    return width;
}

// Each kind has a natural size and baseline, and the part's own height or width then replaces the
// natural one. A button with a text 40 wide stays at 84, one with 60 becomes 92. A drawn item 16
// high gets the baseline 16 / 2 + 5 = 13.
Measured measure(const DialogPart& part)
{
    const int text = part.text.empty() ? 0 : mtb_string_width(part.text);
    Measured out;
    switch (part.kind) {
    case PartKind::button: out = {{24, std::max(84, text + 32)}, 16}; break;
    case PartKind::check_box:
    case PartKind::radio_button: out = {{14, text + 20}, 12}; break;
    case PartKind::popup: out = {{22, std::max(60, widest_menu_item(part.resource) + 30)}, 15}; break;
    case PartKind::edit: out = {{22, 60}, 15}; break;
    case PartKind::label:
    case PartKind::text: {
        int width = 0;
        // Without a width of its own the text is broken at 32767, and its widest line gives the
        // width.
        const std::vector<TextLine> lines = find_lines(part.text, part.width ? part.width : 32767);
        for (const TextLine& line : lines)
            width = std::max(width, mtb_string_width(part.text.substr(line.start, line.end - line.start)));
        out = {{int(lines.size()) * text_line_height, width}, text_baseline};
        break;
    }
    case PartKind::icon: out.size = {32, 32}; break;
    default: break;
    }
    if (part.width)
        out.size.width = part.width;
    if (part.height)
        out.size.height = part.height;
    // Low drawn items, such as sliders, stand in the middle of their label.
    if (out.baseline < 0 && out.size.height <= 24 && part.kind != PartKind::icon)
        out.baseline = out.size.height / 2 + 5;
    return out;
}

bool is_toggle(const DialogPart& part)
{
    return part.kind == PartKind::check_box || part.kind == PartKind::radio_button;
}
bool is_block(const DialogPart& part)
{
    return part.kind == PartKind::group || part.kind == PartKind::columns || part.kind == PartKind::line;
}
bool is_text(const DialogPart& part) { return part.kind == PartKind::text || part.kind == PartKind::label; }

// rects runs parallel to parts. The methods that take `i` by reference leave it after the parts
// they have placed, and their caller goes on from there.
struct Placer {
    std::span<const DialogPart> parts;
    std::vector<Rect> rects;

    bool row_goes_on(size_t i) const { return i < parts.size() && parts[i].flags & part_beside; }

    // The part after the `end` of the block that is opened at `i`.
    size_t after_block(size_t i) const
    {
        // Nested openers raise the depth and each `end` lowers it: group, columns, end, end gives
        // 1, 2, 1, 0. It must start on an opener. Without a matching `end` the block reaches to
        // the last part.
        for (int depth = 0; i < parts.size(); ++i) {
            const PartKind kind = parts[i].kind;
            depth += kind == PartKind::group || kind == PartKind::columns;
            if (kind == PartKind::end && --depth == 0)
                return i + 1;
        }
        return parts.size();
    }

    // A block stops before these parts and leaves them to its caller, which knows whether to step
    // over them.
    bool closes(size_t i) const
    {
        return i >= parts.size() || parts[i].kind == PartKind::end || parts[i].kind == PartKind::next_column
            || parts[i].kind == PartKind::buttons;
    }

    // Parts with a position of their own stay there.
    void move(size_t from, size_t to, int dv, int dh)
    {
        for (size_t at = from; at < to; ++at) {
            const Rect r = rects[at];
            if (parts[at].left == laid_out)
                rects[at] = make_rect(r.top + dv, r.left + dh, r.bottom + dv, r.right + dh);
        }
    }

    // The widest label that begins a row of this block. Nested blocks are skipped, since they work
    // out a label column of their own.
    int label_column(size_t i) const
    {
        int width = 0;
        while (!closes(i)) {
            if (parts[i].kind == PartKind::group || parts[i].kind == PartKind::columns) {
                i = after_block(i);
                continue;
            }
            if (parts[i].kind == PartKind::label && !(parts[i].flags & part_beside))
                width = std::max(width, measure(parts[i]).size.width);
            ++i;
        }
        return width;
    }

    // All start at (0, 0), return their size and advance `i` past their parts.
    Size row(size_t& i, int labels)
    {
        const size_t first = i;
        int ascent = 0, h = 0, height = 0;
        // The first part is taken whatever its flags, so the cursor moves on even if a block
        // begins with a part_beside.
        do {
            ascent = std::max(ascent, measure(parts[i++]).baseline);
        } while (row_goes_on(i));
        for (size_t at = first; at < i; ++at) {
            Measured part = measure(parts[at]);
            // A part with its own position takes no width or height from the row.
            if (parts[at].left != laid_out) {
                rects[at] = make_rect(parts[at].top, parts[at].left, parts[at].top + part.size.height,
                                      parts[at].left + part.size.width);
                continue;
            }
            // A leading label takes the full label column, so the controls after it start at the
            // same distance from the left in all such rows.
            if (at == first && parts[at].kind == PartKind::label)
                part.size.width = labels;
            else if (at > first)
                h += is_text(parts[at - 1]) || is_text(parts[at]) ? label_gap : item_gap;
            // Baselines are brought level: a check box (12) beside a button (16) starts 4 lower.
            // Parts without a baseline stay at the top.
            const int top = part.baseline < 0 ? 0 : ascent - part.baseline;
            rects[at] = make_rect(top, h, top + part.size.height, h + part.size.width);
            h += part.size.width;
            height = std::max(height, top + part.size.height);
        }
        return {height, h};
    }

    Size group(size_t& i)
    {
        const size_t frame = i++;
        const Size inside = block(i);
        if (i < parts.size() && parts[i].kind == PartKind::end)
            ++i;
        // The frame itself is left out here, as its rectangle is set below. Contents of 100 by 200
        // move 22 down and 14 right and make a group 136 high and at least 228 wide.
        move(frame + 1, i, title_rise + group_top, group_side);
        const Size size = {title_rise + group_top + inside.height + group_side,
                           std::max(inside.width + 2 * group_side, mtb_string_width(parts[frame].text) + 24)};
        // The frame starts 6 below the group's top, which leaves room for the upper part of the
        // title.
        rects[frame] = make_rect(title_rise, 0, size.height, size.width);
        return size;
    }

    Size columns(size_t& i)
    {
        Size size;
        std::vector<size_t> last_groups;        // frames that may grow to the common height
        for (bool more = true; more;) {
            // Steps over the `columns` part in the first round and over a `next_column` in the
            // later ones.
            const size_t first = ++i;
            const Size column = block(i);
            // The gap is left out beside an empty column. Columns of 100 and 80 put the second at
            // 112 and make 192 in all.
            const int left = size.width && column.width ? size.width + group_gap : size.width;
            move(first, i, 0, left);
            // Takes note of a group that fills its column alone.
            if (first < i && parts[first].kind == PartKind::group && after_block(first) == i)
                last_groups.push_back(first);
            size = {std::max(size.height, column.height), left + column.width};
            more = i < parts.size() && parts[i].kind == PartKind::next_column;
        }
        if (i < parts.size() && parts[i].kind == PartKind::end)
            ++i;
        // The common height is known after the last column. This must happen before the caller
        // moves the columns, as the bottom is still counted from 0 here.
        for (size_t frame : last_groups)
            rects[frame].bottom = to_coordinate(size.height);
        return size;
    }

    Size block(size_t& i)
    {
        const int labels = label_column(i);
        Size size;
        // Parts whose right edge waits for the width of the widest row.
        std::vector<size_t> full_width;
        for (size_t above = i; !closes(i);) {
            const size_t first = i;
            Size part;
            switch (parts[i].kind) {
            case PartKind::group:
                full_width.push_back(i);
                part = group(i);
                break;
            case PartKind::columns: part = columns(i); break;
            case PartKind::line:
                full_width.push_back(i);
                rects[i++] = make_rect(0, 0, 2, 0);
                part.height = 2;
                break;
            default:
                part = row(i, labels);
                // The cursor is already past the row, so i - 1 is its last part, the one that
                // part_wide can stretch.
                if (parts[i - 1].flags & part_wide)
                    full_width.push_back(i - 1);
            }
            // No gap goes above the first row or round one without height. Two rows of buttons 24
            // high stand at 0 and 34 and make 58.
            const int top = size.height + (size.height && part.height ? gap_between(above, first) : 0);
            move(first, i, top, 0);
            size = {top + part.height, std::max(size.width, part.width)};
            above = first;
        }
        for (size_t at : full_width)
            rects[at].right = to_coordinate(size.width);
        return size;
    }

    // Between two rows, by the parts that begin them.
    int gap_between(size_t above, size_t below) const
    {
        if (is_block(parts[above]) || is_block(parts[below]))
            return group_gap;
        // A text counts as a heading if nothing stands beside it in its row.
        const bool heading = parts[above].kind == PartKind::text && !row_goes_on(above + 1);
        if (heading && parts[below].kind == PartKind::list)
            return heading_gap;
        return is_toggle(parts[above]) && is_toggle(parts[below]) ? toggle_gap : row_gap;
    }

    // Helpers from the left, the others from the right, the last one outermost.
    void bottom_buttons(size_t i, int top, int width)
    {
        int left = side_margin, right = width - side_margin;
        for (size_t at = i; at < parts.size(); ++at) {
            const Size size = measure(parts[at]).size;
            if (parts[at].flags & part_left) {
                rects[at] = make_rect(top, left, top + size.height, left + size.width);
                left += size.width + 10;
            }
        }
        // Goes backwards so that the last button gets the right edge. In a width of 300, two
        // buttons of 84 take 200 to 284 and then 106 to 190. The test comes before the decrement,
        // which keeps the unsigned index from passing below `i`.
        for (size_t at = parts.size(); at-- > i;) {
            const Size size = measure(parts[at]).size;
            if (!(parts[at].flags & part_left)) {
                rects[at] = make_rect(top, right - size.width, top + size.height, right);
                right -= size.width + 10;
            }
        }
    }

    int bottom_width(size_t i) const
    {
        int width = 0;
        for (; i < parts.size(); ++i)
            width += measure(parts[i]).size.width + 10;
        // The last button has no gap after it: two of 84 need 188 - 10 + 32 = 210.
        return width - 10 + 2 * side_margin;
    }
};

}  // namespace

std::vector<Rect> place_parts(DialogPlan& plan)
{
    // The placer looks into plan.parts, so that list must keep its size until the rectangles are
    // returned.
    Placer placer{plan.parts, std::vector<Rect>(plan.parts.size())};
    size_t i = 0;
    const Size inside = placer.block(i);
    int width = plan.width, bottom = side_margin + inside.height;
    if (!width)
        width = inside.width + 2 * side_margin;
    placer.move(0, i, side_margin, side_margin);
    // Parts with their own position are missing from the size of the block, so their lower edges
    // are looked at here.
    for (size_t at = 0; at < i; ++at)
        bottom = std::max<int>(bottom, placer.rects[at].bottom);
    // The rectangle of the `buttons` part holds the line over the buttons. It stays empty when
    // there is none, and new_dialog_from_plan tests for that.
    if (i < plan.parts.size() && plan.parts[i].kind == PartKind::buttons) {
        if (!plan.width)
            width = std::max(width, placer.bottom_width(i + 1));
        const bool with_line = inside.height > long_dialog;
        const int line = bottom + 12;
        if (with_line)
            placer.rects[i] = make_rect(line, 0, line + 2, width);
        // A fixed height puts the buttons at the lower edge, otherwise they follow the contents.
        // Contents of 100 end at 116, with buttons at 132 and a height of 168; contents of 300 end
        // at 316, with the line at 328, buttons at 340 and a height of 376.
        const int top = plan.height ? plan.height - bottom_margin - 24 : with_line ? line + 12 : bottom + 16;
        placer.bottom_buttons(i + 1, top, width);
        bottom = top + 24 + bottom_margin;
    } else {
        bottom += side_margin;
    }
    plan.width = to_coordinate(width);
    if (!plan.height)
        plan.height = to_coordinate(bottom);
    // A member is not moved out by a plain return, which would copy the list.
    return std::move(placer.rects);
}

}  // namespace canvora
