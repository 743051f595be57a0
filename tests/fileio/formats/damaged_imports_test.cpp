#include "fileio/movies/movie_fixture.h"

#include "foundation/dialogs/dialog_tools.h"
#include "shell/events/event_loop.h"

#include "support/damaged_bytes.h"

using namespace canvora;

// Pictures and videos of other programs, and movies, with random damage. Each opens, or the user is told why not.
struct DamagedImports : MovieTest {
    static inline std::string told;

    // A movie asks where to store it, and how many frames to trace.
    static void answer_with_ok(Event& event, Dialog* dialog)
    {
        constexpr int name_field = 8;
        modal_event_filter(event, dialog);
        if (event.kind != null_event)
            return;
        if (std::ssize(dialog->items) >= name_field && dialog_item(dialog, name_field).type == item_edit_text)
            mtb_set_dialog_item_text(dialog, name_field, path("new.frm"));
        Desktop::key(key_return, '\r');
    }
};

TEST_F(DamagedImports, OpenOrAreRefused)
{
    std::vector<std::filesystem::path> samples;
    const std::filesystem::path folder = std::filesystem::path(__FILE__).parent_path();
    for (const char* place : {"samples", "../movies/samples"}) {
        for (const auto& entry : std::filesystem::directory_iterator(folder / place)) {
            if (entry.path().has_extension())
                samples.push_back(entry.path());
        }
    }
    std::ranges::sort(samples);         // so that a seed repeats a run
    alert_answer = [](int16_t, const std::string& text) { return told = text, 1; };
    other_events = answer_with_ok;
    RandomDamage damage;
    for (int count = 0; damage.goes_on(count, 300); ++count) {
        const std::filesystem::path& sample = samples[damage.any(samples.size())];
        SCOPED_TRACE(sample);
        std::string bytes = bytes_of(sample);
        damage.change(bytes, 300);
        const std::string name = "in" + sample.extension().string();
        write(name, bytes);
        told.clear();
        // A drawing of one pixel's height opens nothing, without a word.
        EXPECT_TRUE(open_document_file(file(name)) != Opening::failed || !told.empty() || name == "in.pct");
        handle_events();
        while (current_picture)
            close_document();
        std::filesystem::remove(path("new.frm"));
    }
}
