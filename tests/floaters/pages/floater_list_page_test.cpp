#include "floaters/list/object_tree.h"
#include "palettes/kit/control_procs.h"
#include "palettes/palette_hand.h"
#include "picture/document/object_list.h"

using namespace canvora;

struct FloaterList : PaletteHand {
    enum { opener = 8, eye = 24, lock = 40, name = 90 };        // columns of a row without indent

    Picture& document = new_document(200, 100);

    void SetUp() override
    {
        for (const char* floater : {"X", "Y", "Z"})
            new_image_floater(document, 10, 10, 40, 40)->name = floater;
        tap(*find_page_tab(*find_palette(objects_palette), 2));
    }
    static Point floater_cell(int row, int column)
    {
        const PaletteObject& list = *find_bound_list("Floater List");
        const int top = list.bounds.top + row * palette_list_row_height, left = list.bounds.left + column;
        return middle(*list.palette, make_rect(top, left, top + palette_list_row_height, left));
    }
    std::string rows()
    {
        std::string text;
        for (const auto& [object, indent] : object_rows(document)) {
            text += group_of(object) ? "G" : object->name;
            text += object->selected ? "*" : "";
            text += object->flags & object_hidden ? "-" : "";
            text += object->flags & object_locked ? "!" : "";
        }
        return text;
    }
};

TEST_F(FloaterList, ClicksSelectHideLockAndOpen)
{
    tap(floater_cell(1, name));
    EXPECT_EQ(rows(), "ZY*X");
    tap(floater_cell(2, eye));
    tap(floater_cell(0, lock));
    EXPECT_EQ(rows(), "Z*!YX-");
    tap(floater_cell(1, name));
    run("Group Floaters");
    tap(floater_cell(1, opener));
    EXPECT_EQ(object_rows(document).size(), 4u);
    tap(floater_cell(6, name));
    EXPECT_EQ(rows(), "Z!GYX-") << "below the last row";
}

TEST_F(FloaterList, ADraggedRowIsOneStep)
{
    static Point last_row;
    last_row = floater_cell(2, name);
    static int polls = 0;
    const Point first_row = floater_cell(0, name);
    Desktop::press(first_row.h, first_row.v);
    set_tick_source([] {
        if (++polls == 20)
            Desktop::move(last_row.h, last_row.v);
        if (polls == 200)
            Desktop::release(last_row.h, last_row.v);
        return ++Desktop::ms * 60 / 1000;
    });
    handle_events();
    EXPECT_EQ(rows(), "YXZ*");
    run("Undo");
    EXPECT_EQ(rows(), "Z*YX");
}
