/*
 * Makes good files of many kinds, damages copies of them at random and puts each copy through the
 * program's own code for opening and using it. A test hands its good file and a callback to
 * use_damaged_copies, which runs the callback on the good file first and then on the copies. Item
 * libraries go through try_libraries, which adds a document for each item and a round of moving,
 * renaming and deleting. Text scripts are damaged in memory and played without a file. Documents,
 * messages and recorded tokens belong to the whole program, so they are cleared between rounds.
 */
#include "brush/looks/look_library.h"
#include "brush/paper/paper_library.h"
#include "brush/settings/brush_choice.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/save_document.h"
#include "foundation/dialogs/messages.h"
#include "materials/color_sets/color_set.h"
#include "materials/color_sets/color_set_commands.h"
#include "materials/color_sets/color_set_files.h"
#include "materials/color_sets/color_set_window.h"
#include "materials/gradations/gradation_library.h"
#include "materials/images/floater_items.h"
#include "materials/images/nozzle_library.h"
#include "materials/images/patterns.h"
#include "materials/mover/library_file.h"
#include "materials/weaves/weave_library.h"
#include "palettes/appearance.h"
#include "palettes/custom/custom_palettes.h"
#include "palettes/custom/library_buttons.h"
#include "palettes/custom/organizer.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/palette_files.h"
#include "palettes/scripts/script_list.h"
#include "palettes/scripts/script_outline.h"
#include "platform/base/bytes.h"
#include "script/recorder/playback.h"
#include "script/sessions/script_library.h"
#include "script/sessions/session_file.h"
#include "selection/library/path_library.h"
#include "selection/tools/rectangle_selection.h"
#include "shell/documents/documents.h"

#include "materials/item_files.h"
#include "support/damaged_bytes.h"

#include <filesystem>

using namespace canvora;

namespace {

const std::string stroke = "stroke_start\npnt x 10 y 10 time 100 prs 0.3\npnt x 50 y 40 time 110 prs 1\nstroke_end\n";

// Files with random damage are opened and used. Whatever comes of it, nothing may crash, hang or read
// outside.
struct DamagedFiles : ItemFiles, RandomDamage {
    using Bytes = std::vector<uint8_t>;
    // A place is drawn by picking a stretch evenly and then a byte in it. A short stretch
    // therefore gets more hits per byte than a long one, and a stretch listed twice gets twice the
    // hits.
    struct Stretch { size_t start, size; };

    // Pixels and unused space take up most of a library, but numbers at the start of its records decide more.
    static std::vector<Stretch> telling_stretches(const Bytes& bytes)
    {
        const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        std::vector<Stretch> found;
        // Files with this tag have a directory in front: a count, then for each record a start, a
        // size and a run of bytes led by its length. It is read from the undamaged file, so its
        // numbers can be relied on here.
        if (ByteReader in{bytes}; read_u32(in) == type_code("CVRS")) {
            skip_bytes(in, 4);
            for (uint32_t count = read_u32(in); count > 0; --count) {
                skip_bytes(in, 6);
                // Values in braces are worked out from left to right, so the start is read before
                // the size. As function arguments the two reads could come in either order.
                const Stretch data = {read_u32(in), read_u32(in)};
                skip_bytes(in, read_u8(in));
                // The record goes in twice, whole and as its first 32 bytes. For a record of 3200
                // bytes this sends half of its hits, and one in a hundred of the rest, to those
                // 32.
                found.insert(found.end(), {data, {data.start, std::min<size_t>(data.size, 32)}});
            }
            // The reader now stands behind the directory, so the full length less what is left is
            // the length of the directory and its header. Three records make six stretches and
            // this one is the seventh.
            found.push_back({0, bytes.size() - in.rest.size()});
            return found;
        }
        // Both stretches begin four bytes before the tag, so what stands just in front of it is
        // hit too. The 40 bytes also lie within the 300, which makes them the likelier target.
        for (const char* tag : {"FLOT", "FREE", "QVKT", "IPAR"})
            for (size_t at = text.find(tag); at != text.npos; at = text.find(tag, at + 1))
                found.insert(found.end(), {{at - 4, 40}, {at - 4, 300}});
        // The start of the file gets a share that grows with the tags: 8 tags give 16 stretches,
        // so 5 are added here. Without a tag there is still one, and the list can't be empty.
        found.insert(found.end(), 1 + found.size() / 4, {0, 40});
        // Doubles the list, so half of the picks range over the whole file. In the example 21
        // stretches become 42.
        found.insert(found.end(), found.size(), {0, bytes.size()});
        return found;
    }

    // Makes one fault in place: a flipped bit, a random byte, a small step up or down, a number at
    // the edge of its range, or a run copied from elsewhere in the file. The length stays as it
    // is, and the bytes must not be empty.
    void damage(Bytes& bytes, Stretch stretch)
    {
        // The + 1 leaves something to draw from even if the stretch is empty. It also means that
        // the place can lie just past the stretch or past the file, so the loops below compare it
        // with the size.
        size_t at = stretch.start + any(stretch.size + 1);
        // Half of the time a zero byte is drawn again, to get out of unused space. The limit of
        // 1000 ends the search in a stretch that holds nothing but zeros.
        for (int tries = any(2) ? 1000 : 0; tries > 0 && at < bytes.size() && bytes[at] == 0; --tries)
            at = stretch.start + any(stretch.size + 1);
        const uint32_t edges[] = {0, 1, 0x80, 0xFF, 0x8000, 0xFFFF, 0x80000000, 0x7FFF0000, 0xFFFFFFFF};
        // Gives the edge itself or a neighbor: 0xFF becomes 0xFE, 0xFF or 0x100. Unsigned numbers
        // wrap, so 0 less 1 is 0xFFFFFFFF.
        const uint32_t edge = edges[any(std::size(edges))] + uint32_t(any(3)) - 1;
        // Ways 0 to 2 change one byte, 3 and 4 write a number of two or four bytes, and 5 copies 1
        // to 32 bytes.
        const size_t way = any(6), count = way < 3 ? 1 : way < 5 ? 2 << any(2) : 1 + any(32), from = any(bytes.size());
        // Longer faults start at an even place, so that an edge number is more likely to cover a
        // whole field than parts of two. With a count of 1 the remainder is 0 and the place stays.
        at -= at % std::min<size_t>(count, 2);
        for (size_t i = 0; i < count && at + i < bytes.size(); ++i) {
            uint8_t& byte = bytes[at + i];
            // Edge numbers are written with the high byte first: 0x8000 becomes 80 00 in two bytes
            // and 00 00 80 00 in four. Two bytes take just the low half, so 0x7FFF0000 becomes 00
            // 00. A copied run goes on at the start of the file when it reaches the end.
            byte = uint8_t(way == 0 ? byte ^ 1 << any(8) : way == 1 ? random() : way == 2 ? byte + any(5) - 2
                           : way < 5 ? edge >> 8 * (count - 1 - i) : bytes[(from + i) % bytes.size()]);
        }
    }

    // The callback must take any file, also one that can't be opened, and must leave nothing
    // behind that hinders the next round. On the good file it has to work without a message, or
    // the damaged copies would prove little.
    void use_damaged_copies(const FileSpec& good, const std::function<void(const FileSpec&)>& use)
    {
        constexpr int usual_count = 20;
        const Bytes whole = bytes_of(good);
        const std::vector<Stretch> stretches = telling_stretches(whole);
        use(good);
        // Messages from setting up would be counted against the good file, so a test that expects
        // some takes them beforehand, as OfBrushes does. A failure returns from this function
        // only.
        ASSERT_EQ(take_messages(), Texts()) << "the undamaged file is good";
        int count = 0, refused = 0;
        for (; goes_on(count, usual_count); ++count) {
            // Every round starts from the undamaged bytes, so faults don't pile up from one copy
            // to the next.
            Bytes bytes = whole;
            // Three copies in four get 1 to 4 faults, the others 1 to 20. Few faults let a file
            // get past the first checks and reach the code behind them.
            for (size_t faults = 1 + any(any(4) ? 4 : 20); faults > 0; --faults)
                damage(bytes, stretches[any(stretches.size())]);
            // About one copy in forty is also cut short. The new length is below the old one and
            // can be 0.
            if (any(40) == 0)
                bytes.resize(any(bytes.size()));
            // The number goes in front so that the name keeps its extension.
            const std::string path = user_data_folder() + std::to_string(count) + good.name;
            // The stream is a temporary that ends with this statement, so the file is written out
            // and closed before the callback opens it.
            std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
            use(path_to_spec(path));
            // An abort raised while one file is used would otherwise still be set for the next.
            user_abort = false;
            // Counts files that gave a message. The number is printed for the reader and nothing
            // depends on it.
            refused += !take_messages().empty();
            take_recorded_tokens();
            std::filesystem::remove(path);
        }
        std::printf("%d files, %d of them with a message\n", count, refused);
    }

    static void close_documents()
    {
        // Documents marked as unchanged can be closed without a question about saving them.
        for (Picture& document : list_items<Picture>(picture_list))
            document.changed = false;
        // Stops when a document won't close, since the loop would otherwise have no end.
        while (current_picture && close_document()) {}
    }

    static std::unique_ptr<LibraryFile> make_library(LibraryKind kind, const std::string& name)
    {
        const FileSpec spec = spec_of(name + '.' + extension_of_type(library_file_type(kind)));
        EXPECT_TRUE(create_library_file(spec, library_file_type(kind)));
        return open_library_file(kind, spec);
    }

    // Takes those items from the open library; all of them if none are given.
    static FileSpec library_with(LibraryKind kind, std::vector<std::string> names = {})
    {
        // The library of this kind that is open now must exist, as it is dereferenced. Both
        // objects are gone when the function returns, so the caller gets a file that they no
        // longer hold.
        const auto from = open_library_file(kind, *current_library_file(kind)), to = make_library(kind, "Good");
        for (const std::string& name : names.empty() ? mover_item_names(*from) : names)
            EXPECT_TRUE(copy_mover_item(*from, name, *to)) << name;
        return to->spec;
    }

    // Each item is used in a new document. Then the Mover works on damaged copies.
    void try_libraries(LibraryKind kind, const FileSpec& good, const std::function<bool(const FileSpec&)>& open,
                       const std::function<void(const std::string&)>& use_item)
    {
        // One second library serves all rounds. The item moved into it is deleted at the end of a
        // round, so that the next copy can bring in one of the same name.
        const auto other = make_library(kind, "Other");
        use_damaged_copies(good, [&](const FileSpec& file) {
            // The program opens the file first, as its current library, and only then does the
            // Mover get its own object for it. If opening fails, the list of names stays empty and
            // the round ends early.
            const auto library = open(file) ? open_library_file(kind, file) : nullptr;
            const Texts names = library ? mover_item_names(*library) : Texts();
            for (const std::string& name : names) {
                new_document(60, 50);
                use_item(name);
                handle_events();
                close_documents();
                mover_item_icon(*library, name);
            }
            // The good file stops here, so nothing in it is renamed or deleted. Without names
            // there would be nothing to draw from below.
            if (names.empty() || file == good)
                return;
            // Both are drawn freely and can be the same item. Copying therefore comes before the
            // rename, while the item still has the name it is looked up by. The results of
            // renaming and deleting are ignored, as a damaged library may refuse.
            const std::string &moved = names[any(names.size())], &changed = names[any(names.size())];
            if (copy_mover_item(*library, moved, *other))
                copy_mover_item(*other, moved, *library);
            rename_mover_item(*library, changed, "Renamed");
            delete_mover_item(*library, "Renamed");
            delete_mover_item(*other, moved);
        });
    }

    // The picture holds two shapes, a transformed floater and an outline with a hole.
    static void make_objects()
    {
        // The document stays open for the caller. Tests also use what was recorded on the way, as
        // tokens in OfScripts and as text in OfTextScripts, so each step here is part of their
        // material too.
        new_document(90, 70);
        ASSERT_TRUE(play(stroke + "rectangle_selection top 5 left 5 bottom 25 right 30"));
        run("Float");
        ASSERT_TRUE(play("set_transform 1 0 0 0 1 0.5\nsettransform2 0 1 1 -0.5\nsettransform3 0 1 10 10\n"
                         "make_shape type 101 top 20 left 20 bottom 60 right 80 flags 0\n"
                         "set_shape_attr recordlist 1 1 1 0 0 0 0 0 1 0 0 0 0\nstroke 1\nstroke_color red 0 green 0 blue 255\n"
                         "stroke_width 4.0\nfill_color red 255 green 0 blue 0\nend_shape_attributes\n"
                         "make_shape type 102 top 10 left 40 bottom 40 right 70 flags 0"));
        run("Deselect");
        // The second oval lies inside the first, so subtracting it leaves a ring, which is the
        // outline with a hole.
        finish_oval_selection(make_rect(10, 10, 60, 60), CombineMode::replace);
        finish_oval_selection(make_rect(25, 25, 40, 40), CombineMode::subtract);
    }
};

TEST_F(DamagedFiles, OfBrushes)
{
    const auto& all = brush_library.brushes;
    // The brush is drawn at random, so different runs can damage different brushes.
    const std::string brush = all[any(all.size())];
    const FileSpec good = library_with(LibraryKind::brush, {brush});
    // The good library is opened and its brush chosen before the variant is saved, so that the
    // variant belongs to that brush and is damaged with the rest.
    ASSERT_TRUE(open_brush_library_file(good) && choose_brush_in_drawer(brush));
    run("Save Built Variant");
    take_messages();                    // not every variant can be built
    try_libraries(LibraryKind::brush, good, open_brush_library_file, [](const std::string& name) {
        // Counts down, so three variants are tried as 2, 1 and 0. A brush that can't be chosen
        // gives 0 and no turn at all, and a variant that can't be switched to is not painted with.
        for (int i = choose_brush_in_drawer(name) ? int(brush_choice.variants.size()) : 0; i-- > 0;)
            (void)(switch_brush_variant(i) && play(stroke));
    });
}

TEST_F(DamagedFiles, OfPapers)
{
    const FileSpec good = library_with(LibraryKind::paper, {paper_names()[0], paper_names()[1]});
    try_libraries(LibraryKind::paper, good, open_paper_file, [](const std::string& name) {
        (void)(set_current_paper(name) && set_paper_scale(fixed_one / 2) && play(stroke));
    });
}

TEST_F(DamagedFiles, OfPaths)
{
    const FileSpec good = library_with(LibraryKind::path, {path_library.names[any(path_library.names.size())]});
    try_libraries(LibraryKind::path, good, open_path_library_file, [](const std::string& name) {
        if (place_path(name, {}))
            run("Convert Selection to Shape");
    });
}

TEST_F(DamagedFiles, OfLooks)
{
    const FileSpec good = library_with(LibraryKind::brush_look, {brush_look_names()[any(brush_look_names().size())]});
    try_libraries(LibraryKind::brush_look, good, open_brush_look_file,
                  [](const std::string& name) { (void)(select_brush_look_by_name(name) && play(stroke)); });
}

TEST_F(DamagedFiles, OfScripts)
{
    FileSpec good;
    {
        // The library object lives in this block only, so it is gone before the file is damaged
        // and opened again.
        const auto library = make_library(LibraryKind::script, "Good");
        make_objects();
        const int slot = open_session_entry_for_writing(*library->sessions, "Steps");
        ASSERT_TRUE(write_session_data(*library->sessions, slot, take_recorded_tokens()) &&
                    end_session(*library->sessions, slot));
        good = library->spec;
    }
    try_libraries(LibraryKind::script, good, open_script_library_file, [](const std::string& name) {
        show_script_in_list(find_script(name));
        for (int row = 0; row < std::ssize(shown_script.rows); ++row)
            script_row_text(row);
        // The tokens are copied because the script is closed before they are played.
        const Bytes tokens = shown_script.bytes;
        close_script_in_list();
        (void)play_tokens(tokens);
    });
}

TEST_F(DamagedFiles, OfTextScripts)
{
    constexpr const char* numbers[] = {"0", "-1", "255", "256", "32767", "32768", "65536", "2147483647",
                                       "-2147483648", "1e30", "nan", "x"};
    make_objects();
    const std::string whole = take_recorded();
    close_documents();
    // There is no file to open here, so the test has its own loop and clears documents and
    // messages itself.
    for (int count = 0; goes_on(count, 100); ++count) {
        std::string text = whole;
        // A number out of its range stops the reader before anything is played, so most are small.
        for (size_t faults = 1 + any(3); faults > 0; --faults) {
            // The search starts anywhere, also inside a number, and then only the rest of it is
            // replaced: 100 met at its second digit and given 7 becomes 17. Behind the last digit
            // nothing is found and this fault is dropped.
            const size_t at = text.find_first_of("0123456789", any(text.size()));
            const std::string number = any(4) ? std::to_string(any(300)) : numbers[any(std::size(numbers))];
            if (at != text.npos)
                text.replace(at, text.find_first_of(" \n", at) - at, number);
        }
        new_document(90, 70);
        (void)play(text);
        handle_events();
        close_documents();
        take_messages();
    }
}

TEST_F(DamagedFiles, OfGradations)
{
    try_libraries(LibraryKind::gradation, library_with(LibraryKind::gradation, {"Two Colors", "Rainbow", "Candy"}),
                  [](const FileSpec& file) { return open_item_library(gradation_library, file); }, [](const std::string& name) {
                      if (!choose_library_item(gradation_library, name) || !play("fill_3 with 1\nexpress_in_image"))
                          return;
                      // The answer must be waiting before the command opens its dialog. It comes
                      // after the early return so that an item that can't be used leaves no answer
                      // for the next one.
                      answer_dialog(1);
                      run("Edit Grad");
                  });
}

TEST_F(DamagedFiles, OfWeaves)
{
    try_libraries(LibraryKind::weave, library_with(LibraryKind::weave, {"Tartan", "Goose Eye"}),
                  [](const FileSpec& file) { return open_item_library(weave_library, file); }, [](const std::string& name) {
                      if (!choose_library_item(weave_library, name) ||
                          !play("fill_3 with 3\nget_color\nput_color\nh_scale_slider 3"))
                          return;
                      answer_dialog(2);
                      run("Edit Weave");
                  });
}

TEST_F(DamagedFiles, OfFloaters)
{
    new_document(60, 50);
    finish_oval_selection(make_rect(10, 10, 40, 40), CombineMode::replace);
    run("Float");
    ASSERT_TRUE(open_record_library(portfolio, make_library(LibraryKind::floater, "Good")->spec) &&
                add_record_item(portfolio, *current_picture->current_cruiser, "Oval") &&
                add_record_item(portfolio, *two_squares(), "Pair"));
    // The spec is copied because opening a damaged copy changes what the portfolio holds, while
    // try_libraries keeps a reference to the good spec until the end.
    try_libraries(LibraryKind::floater, FileSpec(portfolio.file->spec),
                  [](const FileSpec& file) { return open_record_library(portfolio, file); }, [](const std::string& name) {
                      if (place_floater_item(5, 5, name))
                          run("Drop All Floaters");
                  });
}

TEST_F(DamagedFiles, OfPatterns)
{
    try_libraries(LibraryKind::pattern, library_with(LibraryKind::pattern, {"Bricks", "Polka Dots"}),
                  [](const FileSpec& file) { return open_record_library(pattern_library, file); }, [](const std::string& name) {
                      if (choose_record_item(pattern_library, name) && play("fill_3 with 2\npattern_scale_slider 0.3"))
                          run("Check Out Pattern");
                  });
}

TEST_F(DamagedFiles, OfNozzles)
{
    ASSERT_TRUE(choose_brush_in_drawer("Sprays"));
    try_libraries(LibraryKind::nozzle, library_with(LibraryKind::nozzle, {"Stitches"}),
                  [](const FileSpec& file) { return open_record_library(nozzle_library, file); }, [](const std::string& name) {
                      // Paints before and after the change of scale, so the nozzle is used at both
                      // sizes.
                      if (choose_record_item(nozzle_library, name) && play(stroke + "nozzle_scale_slider 0.3\n" + stroke))
                          run("Check Out Nozzle");
                  });
}

TEST_F(DamagedFiles, OfColorSets)
{
    new_document(60, 50);
    show_color_set_palette();
    use_damaged_copies(spec_of("Landscape.PCS"), [this](const FileSpec& file) {
        if (!read_color_set_file(&file, true))
            return;
        // The square is drawn without regard to how many colors the set has, so it may lie past
        // the end of a short one.
        pick_color_set_square(int(any(40)));
        sort_color_set(*current_color_set, ColorSetOrder(any(4)));
        run("Posterize Using Color Set");
        handle_events();
    });
}

TEST_F(DamagedFiles, OfCustomPalettes)
{
    PaletteRecord& palette = *build_custom_palette({200, 300}, *make_command_button("Undo", "Undo"));
    for (const char* kind : {"Brush", "Grad"}) {
        const DrawerItem& item = find_library_drawer(kind)->items[0];
        const LibraryRec record = fill_library_rec(find_drawer_kind(kind)->item_type, item.name).value();
        // These buttons carry a library record, which the callback below follows for every button
        // that has one. The command button brings in the other kind.
        build_custom_palette_button(*make_item_button(record, item.picture.get(), 0), palette, std::nullopt);
    }
    ASSERT_TRUE(export_custom_palette(palette, spec_of("Good.PAL")));
    use_damaged_copies(spec_of("Good.PAL"), [](const FileSpec& file) {
        PaletteRecord* imported = import_custom_palette(file);
        if (!imported)
            return;
        handle_events();
        for (const auto& button : imported->objects)
            if (button->library_rec)
                open_library_item_button(*button->library_rec);
        // Writing the palette out again tests the writer on values that came from damage. The
        // palette is then disposed of, or one more would stay on screen with each round.
        export_custom_palette(*imported, spec_of("Again.PAL"));
        dispose_custom_palette(*imported);
    });

    // The file in which they are kept also has their places.
    ASSERT_TRUE(save_custom_palettes());
    // Every round overwrites the file at the program's own path, so the good bytes are kept under
    // another name.
    std::filesystem::copy(custom_palette_path(), user_data_folder() + "Kept.PAL");
    use_damaged_copies(spec_of("Kept.PAL"), [](const FileSpec& file) {
        // Disposing of the first palette moves the next one up, so asking for number 1 until there
        // is none clears them all. After the first round this includes the palette built at the
        // top.
        while (PaletteRecord* shown = nth_custom_palette(1))
            dispose_custom_palette(*shown);
        // The loader takes no path, so the copy has to be put where it looks. Without the option,
        // copying onto an existing file is an error.
        std::filesystem::copy(file_path(file), custom_palette_path(), std::filesystem::copy_options::overwrite_existing);
        load_custom_palettes();
        handle_events();
    });
}

TEST_F(DamagedFiles, OfInterfaces)
{
    ASSERT_TRUE(save_interface_file(spec_of("Good.IFC")));
    use_damaged_copies(spec_of("Good.IFC"), [](const FileSpec& file) {
        if (load_interface_file(file))
            handle_events();
    });
}

TEST_F(DamagedFiles, OfDocumentsWithShapesOutlinesAndTransforms)
{
    make_objects();
    ASSERT_TRUE(save_document_to(*current_picture, spec_of("Good.RIF")));
    close_documents();
    use_damaged_copies(spec_of("Good.RIF"), [](const FileSpec& file) {
        // The picture is owned here until release hands it to the window.
        Owned<Picture> document = open_document_by_type(file);
        if (!document || !open_document_window(document.release()))
            return;
        handle_events();
        // Saves under another name, so the writer also meets the damaged values while the copy
        // itself stays as it was read.
        save_document_to(*current_picture, spec_of("Again.RIF"));
        for (const char* command : {"Select All Floaters", "Drop All Floaters", "Undo"})
            run(command);
        handle_events();
        close_documents();
    });
}

}  // namespace
