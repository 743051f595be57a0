/*
 * Runs the complete program off screen for a test, with a clock that moves only when told to and
 * with prepared answers in place of a user. A test queues answers first, then sends input or
 * commands; `handle_events` runs the real event loop until no event or drag step is left. Alert
 * texts and unplayed script tokens gather in `messages`, and the destructor fails the test if any
 * of them, or a prepared answer, is left over. All this state lies in globals of this file, so
 * only one `WholeProgram` can exist at a time.
 */
#include "support/whole_program.h"

#include "app/start_up.h"
#include "foundation/basics/random.h"
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/compositing.h"
#include "picture/tiles/swap_file.h"
#include "shell/commands/command_menus.h"
#include "shell/commands/command_table.h"
#include "shell/commands/commands.h"
#include "shell/commands/menu_commands.h"
#include "shell/documents/documents.h"
#include "shell/events/event_loop.h"

#include "foundation/dialogs/net_hooks.h"
#include "script/play_lines.h"
#include "support/unanswered_dialog.h"

#include <deque>
#include <fstream>

namespace canvora {

namespace {

std::vector<std::string> messages;
std::deque<int> alert_answers;
// Each function fills in one dialog and returns the number of the item to click. They are used in
// the order in which they were queued.
std::deque<std::function<int(Dialog*)>> dialog_answers;
std::unique_ptr<Recording> heard;
bool all_played = true;

// The steps of a drag come one by one: when the event loop is idle, or, for tools that follow
// the pointer in a loop of their own, after the clock was read so often.
constexpr int clock_reads_for_a_step = 100;
std::deque<host::Event> drag_steps;
int clock_reads = 0;

// Sends the next step, stamped 50 ms after the current time, and tells whether there was one. The
// count of clock reads starts over in either case.
bool send_drag_step()
{
    clock_reads = 0;
    if (drag_steps.empty())
        return false;
    drag_steps.front().ms = Desktop::ms += 50;
    host::inject(drag_steps.front());
    drag_steps.pop_front();
    return true;
}

// Gives the time in 60ths of a second. The 100th read in a row sends a drag step first, so a tool
// that loops until the time or the pointer changes sees both: 50 ms are 3 ticks.
uint32_t read_clock()
{
    if (++clock_reads >= clock_reads_for_a_step)
        send_drag_step();
    return Desktop::ms * 60 / 1000;
}

// Drag steps go first. The loop is asked to quit only when none is left and no dialog is open.
bool end_loop_when_idle()
{
    // An alert polls too, and must go on.
    if (!send_drag_step() && !dialog_is_open())
        quit_requested = true;
    return true;
}

// An alert without a prepared answer is cancelled, so the program goes on, but its text stays in
// `messages` until the test takes it.
int take_alert(int16_t, const std::string& text)
{
    constexpr int cancel = 2;
    messages.push_back(text);
    if (alert_answers.empty())
        return cancel;
    const int item = alert_answers.front();
    alert_answers.pop_front();
    return item;
}

void take_dialog_event(Event& event, Dialog* dialog)
{
    // Read before the filter runs, since that gets the event by reference and could change it.
    const bool idle = event.kind == null_event;
    modal_event_filter(event, dialog);
    // Passing an update on would restart the count of idle turns after which an unanswered dialog
    // fails.
    if (event.kind == update_event)
        return;
    if (!idle || dialog_answers.empty())
        return fail_unanswered_dialog(event, dialog);
    // Taken off the queue before it is called, so a dialog that opens meanwhile gets the next
    // answer and not this one again.
    const auto fill_in = std::move(dialog_answers.front());
    dialog_answers.pop_front();
    const Rect rect = dialog_item(dialog, fill_in(dialog)).rect;
    Desktop::ms += 1000;                // no double click
    const int scale = host::scale();    // the hand works in device pixels
    // Clicks the middle of the item: with the dialog at 100, an item from 20 to 80 and a scale of
    // 2, that is 2 * (100 + 50) = 300.
    Desktop::click(scale * (dialog->origin.h + (rect.left + rect.right) / 2), scale * (dialog->origin.v + (rect.top + rect.bottom) / 2));
}

void watch_token(const Token& token, TokenOutcome outcome)
{
    if (outcome == TokenOutcome::played)
        return;
    all_played = false;
    messages.push_back("not played: " + std::string(keyword_of(token)));
}

}  // namespace

// The second function moves the time ahead without sleeping: 3 ticks add 50 ms.
void WholeProgram::start_clock()
{
    set_tick_source(read_clock, [](uint32_t ticks) { Desktop::ms += ticks * 50 / 3; });
}

WholeProgram::WholeProgram()
{
    start_clock();
    // A value that begins with "offscreen" is kept, with whatever options follow it; any other is
    // replaced.
    if (const char* platform = getenv("QT_QPA_PLATFORM"); !platform || !std::string_view(platform).starts_with("offscreen"))
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
    set_random_state(1);
    // Clock, random state and alert handler are in place before the program starts, so that
    // starting up already uses them.
    alert_answer = take_alert;
    EXPECT_TRUE(start_program());
    other_events = take_dialog_event;
    host::inject(Desktop::input(host::Kind::resize, 1600, 1000));
    handle_events();
    // Created only after the start-up events are handled, so they don't appear in what the test
    // takes.
    heard = create_memory_recording();
    heard->active = true;
}

WholeProgram::~WholeProgram()
{
    EXPECT_EQ(messages, Texts()) << "These alerts were shown, and the test didn't take them.";
    EXPECT_TRUE(alert_answers.empty() && dialog_answers.empty()) << "An expected alert or dialog never opened.";
    heard.reset();
    // Marked as unchanged, so that closing has nothing to ask about. The loop below also ends if a
    // document refuses to close.
    for (Picture& document : list_items<Picture>(picture_list))
        document.changed = false;
    while (current_picture && close_document()) {}
    shut_down_scripts();
    close_swap_file();
    host::close();
}

Picture& WholeProgram::new_document(int width, int height, uint32_t paper)
{
    EXPECT_TRUE(new_untitled_document({.width = width, .height = height, .paper_color = paper}));
    handle_events();
    return *current_picture;
}

// The rectangle takes top and left first, hence `y` before `x`. The top byte is dropped:
// 0xFF123456 becomes 0x123456.
uint32_t WholeProgram::pixel(int x, int y)
{
    uint32_t value = 0;
    composite_picture_rect(*current_picture, make_rect(y, x, y + 1, x + 1), &value, 1);
    return value & 0xFFFFFF;
}

// Row by row without gaps, so the pixel at x, y is at y * width + x.
std::vector<uint32_t> WholeProgram::pixels()
{
    std::vector<uint32_t> all(size_t(current_picture->width) * current_picture->height);
    composite_picture_rect(*current_picture, whole_picture(*current_picture), all.data(), current_picture->width);
    for (uint32_t& value : all)
        value &= 0xFFFFFF;
    return all;
}

bool WholeProgram::play(std::string_view text_script)
{
    const std::string path = user_cache_folder() + "played.txt";
    // The stream is a temporary that closes at the end of this statement, so the file is complete
    // before it is read.
    std::ofstream(path) << text_script << '\n';
    const auto script = create_memory_recording();
    // The script is read into a recording of its own, apart from `heard`. If that fails, nothing
    // is played.
    return play_text_script(path_to_spec(path), *script) && play_tokens(script->tokens);
}

// True only if the playback ended well and the watcher saw no token with another outcome than
// `played`.
bool WholeProgram::play_tokens(const std::vector<uint8_t>& tokens)
{
    all_played = true;
    token_watcher = watch_token;
    const bool ended = play_now(open_memory_session(tokens), SessionKind::script);
    token_watcher = nullptr;
    return ended && all_played;
}

// Clears what it returns, so the next call gives only what was recorded since.
std::string WholeProgram::take_recorded()
{
    const std::string lines = recorded_lines(*heard);
    heard->tokens.clear();
    return lines;
}

std::vector<uint8_t> WholeProgram::take_recorded_tokens() { return std::exchange(heard->tokens, {}); }

void WholeProgram::run(std::string_view command)
{
    EXPECT_TRUE(command_is_registered(command_number(command))) << command;
    run_command_by_name(command);
}

bool WholeProgram::is_enabled(std::string_view command)
{
    // The menus are brought up to date here, because the command may have changed state since they
    // were last adjusted.
    adjust_menus();
    update_menus();
    const MenuChoice item = find_bound_menu_item(command_number(command));
    EXPECT_NE(item.menu, 0) << "No menu has " << command;
    return item.menu && mtb_is_menu_item_enabled(mtb_get_menu_handle(item.menu), item.item);
}

// Takes points of the picture; `path` must have at least one. A single point makes a click, and
// three make five steps: move, down, two moves and up.
void WholeProgram::drag(const std::vector<At>& path, uint8_t modifiers)
{
    const Point origin = current_picture->window->origin;
    const auto send = [&](host::Kind kind, At point) {
        // Every point is converted before the first step is sent, so a drag that moves the view
        // doesn't shift the later ones.
        const FixedPoint local =
            picture_to_window_fixed(current_picture->view, {Fixed(point.x * fixed_one), Fixed(point.y * fixed_one)});
        const int scale = host::scale();
        drag_steps.push_back(Desktop::input(kind, scale * (origin.h + double(local.x) / fixed_one),
                                            scale * (origin.v + double(local.y) / fixed_one)));
        drag_steps.back().modifiers = modifiers;
    };
    Desktop::ms += 1000;                // no double click
    send(host::Kind::move, path.front());
    send(host::Kind::down, path.front());
    for (const At point : std::span(path).subspan(1))
        send(host::Kind::move, point);
    send(host::Kind::up, path.back());
    handle_events();
    // The keys are let go. That is no event, so the event loop would sleep through its whole wait for one.
    modifiers = 0;
    // `send` holds `modifiers` by reference, so this move carries none.
    send(host::Kind::move, path.back());
    send_drag_step();
    mtb_get_event_queue();
}

void WholeProgram::key(uint16_t code, char32_t character, uint8_t modifiers)
{
    Desktop::key(code, character, modifiers);
    handle_events();
}

// Puts its own poll hook in for the run and the former one back afterwards. `quit_requested` must
// be cleared, or the next run would find the request still standing.
void WholeProgram::handle_events()
{
    const auto before = std::exchange(net_hooks.poll, end_loop_when_idle);     // called when no event waits
    run_event_loop();
    net_hooks.poll = before;
    quit_requested = false;
}

WholeProgram::Texts WholeProgram::take_messages() { return std::exchange(messages, {}); }
void WholeProgram::answer_alert(int item) { alert_answers.push_back(item); }
void WholeProgram::answer_dialog(std::function<int(Dialog*)> fill_in) { dialog_answers.push_back(std::move(fill_in)); }

}  // namespace canvora
