#include "platform/host/host_qt.h"

#include "platform/host/host_queue.h"
#include "platform/windows/events.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>

#include <algorithm>
#include <iterator>

// Keys that type are told apart by where they are on the keyboard, whatever the layout
// writes there; the others by what the layout makes of them, so that a Caps Lock remapped
// to Ctrl is a Ctrl.

namespace canvora::host {
namespace {

struct TypingKey {
    uint8_t position;       // the kernel's number
    uint8_t code;           // ours
    char us;                // for keyboards that don't tell positions
};

constexpr TypingKey typing_keys[] = {
    {30, 0x00, 'A'}, {31, 0x01, 'S'}, {32, 0x02, 'D'}, {33, 0x03, 'F'}, {35, 0x04, 'H'}, {34, 0x05, 'G'},
    {44, 0x06, 'Z'}, {45, 0x07, 'X'}, {46, 0x08, 'C'}, {47, 0x09, 'V'}, {86, 0x0A, 0}, {48, 0x0B, 'B'},
    {16, 0x0C, 'Q'}, {17, 0x0D, 'W'}, {18, 0x0E, 'E'}, {19, 0x0F, 'R'}, {21, 0x10, 'Y'}, {20, 0x11, 'T'},
    {2, 0x12, '1'}, {3, 0x13, '2'}, {4, 0x14, '3'}, {5, 0x15, '4'}, {7, 0x16, '6'}, {6, 0x17, '5'},
    {13, 0x18, '='}, {10, 0x19, '9'}, {8, 0x1A, '7'}, {12, 0x1B, '-'}, {9, 0x1C, '8'}, {11, 0x1D, '0'},
    {27, 0x1E, ']'}, {24, 0x1F, 'O'}, {22, 0x20, 'U'}, {26, 0x21, '['}, {23, 0x22, 'I'}, {25, 0x23, 'P'},
    {38, 0x25, 'L'}, {36, 0x26, 'J'}, {40, 0x27, '\''}, {37, 0x28, 'K'}, {39, 0x29, ';'}, {43, 0x2A, '\\'},
    {51, 0x2B, ','}, {53, 0x2C, '/'}, {49, 0x2D, 'N'}, {50, 0x2E, 'M'}, {52, 0x2F, '.'}, {57, 0x31, ' '},
    {41, 0x32, '`'},
    // Number pad
    {83, 0x41, 0}, {55, 0x43, 0}, {78, 0x45, 0}, {98, 0x4B, 0}, {74, 0x4E, 0}, {82, 0x52, 0}, {79, 0x53, 0},
    {80, 0x54, 0}, {81, 0x55, 0}, {75, 0x56, 0}, {76, 0x57, 0}, {77, 0x58, 0}, {71, 0x59, 0}, {72, 0x5B, 0},
    {73, 0x5C, 0},
};
constexpr uint8_t unknown_key = 0x7F;

struct NamedKey {
    int key;
    uint8_t code;
    uint8_t character;
};

constexpr NamedKey named_keys[] = {
    {Qt::Key_Return, key_return, char_return}, {Qt::Key_Enter, key_enter, char_enter},
    {Qt::Key_Tab, key_tab, char_tab}, {Qt::Key_Backtab, key_tab, char_tab},
    {Qt::Key_Backspace, key_backspace, char_backspace}, {Qt::Key_Delete, key_delete, char_delete},
    {Qt::Key_Escape, key_escape, char_escape}, {Qt::Key_Home, key_home, char_home}, {Qt::Key_End, key_end, char_end},
    {Qt::Key_PageUp, key_page_up, char_page_up}, {Qt::Key_PageDown, key_page_down, char_page_down},
    {Qt::Key_Left, key_left, char_left}, {Qt::Key_Right, key_right, char_right},
    {Qt::Key_Up, key_up_arrow, char_up}, {Qt::Key_Down, key_down_arrow, char_down},
    {Qt::Key_Control, key_command, 0}, {Qt::Key_Shift, key_shift, 0}, {Qt::Key_CapsLock, key_caps_lock, 0},
    {Qt::Key_Alt, key_option, 0}, {Qt::Key_AltGr, key_option, 0}, {Qt::Key_Meta, key_control, 0},
    {Qt::Key_Super_L, key_control, 0}, {Qt::Key_Super_R, key_control, 0},
    {Qt::Key_F1, key_f1, char_function}, {Qt::Key_F2, key_f2, char_function}, {Qt::Key_F3, key_f3, char_function},
    {Qt::Key_F4, key_f4, char_function}, {Qt::Key_F5, key_f5, char_function}, {Qt::Key_F6, key_f6, char_function},
    {Qt::Key_F7, key_f7, char_function}, {Qt::Key_F8, key_f8, char_function}, {Qt::Key_F9, key_f9, char_function},
    {Qt::Key_F10, key_f10, char_function}, {Qt::Key_F11, key_f11, char_function},
    {Qt::Key_F12, key_f12, char_function},
};

uint8_t typing_key_code(const QKeyEvent& event)
{
    // Display servers number the keys from 8 on.
    const uint32_t position = event.nativeScanCode() - 8;
    for (const TypingKey& key : typing_keys) {
        if (key.position == position)
            return key.code;
    }
    for (const TypingKey& key : typing_keys) {
        if (key.us && key.us == event.key())
            return key.code;
    }
    return unknown_key;
}

// With Ctrl held the text is a control character, so the key's own name tells the letter.
char32_t typed_character(const QKeyEvent& event)
{
    const QList<uint> text = event.text().toUcs4();
    if (!text.isEmpty() && text[0] >= 0x20 && text[0] != 0x7F)
        return text[0];
    const int key = event.key();
    if (key < 0x20 || key >= 0x01000000)
        return 0;
    const bool capital = event.modifiers() & Qt::ShiftModifier;
    return key >= 'A' && key <= 'Z' && !capital ? char32_t(key + 32) : char32_t(key);
}

bool caps_lock_on = false;

// The desktop reports the lock with each key, as it was before that key.
void note_caps_lock(const QKeyEvent& event)
{
    constexpr uint32_t lock_bit = 2;
    const bool was_on = event.nativeModifiers() & lock_bit;
    if (event.key() != Qt::Key_CapsLock)
        caps_lock_on = was_on;
    else if (event.type() == QEvent::KeyPress && !event.isAutoRepeat())
        caps_lock_on = !was_on;
}

// A window manager on X takes the keyboard or the pointer for what is its own, such as Alt+Tab or
// Alt with a drag. The window hears that it lost them, but the library keeps that to itself.
struct GrabWatcher : QAbstractNativeEventFilter {
    bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override
    {
        constexpr uint16_t leave_notify = 8, focus_out = 10, of_an_extension = 35;
        if (type != "xcb_generic_event_t")
            return false;
        const auto* event = static_cast<const uint16_t*>(message);
        uint16_t kind = event[0] & 0x7F;
        if (kind == of_an_extension)
            kind = event[4] == leave_notify ? leave_notify : 0;
        if (kind == focus_out)
            release_keys();
        else if (kind == leave_notify)
            append_plain(Kind::taken);
        return false;
    }
};

}  // namespace

void watch_grabs()
{
    static GrabWatcher watcher;
    qApp->installNativeEventFilter(&watcher);
}

uint8_t modifiers_of(Qt::KeyboardModifiers modifiers)
{
    return (modifiers & Qt::ShiftModifier ? shift : 0) | (modifiers & Qt::ControlModifier ? control : 0) |
           (modifiers & Qt::AltModifier ? alt : 0) | (modifiers & Qt::MetaModifier ? super : 0) |
           (modifiers & Qt::GroupSwitchModifier ? alt_gr : 0) | (caps_lock_on ? caps_lock : 0);
}

void append_key(const QKeyEvent& event)
{
    const bool pressed = event.type() == QEvent::KeyPress;
    // A held key repeats its release too.
    if (!pressed && event.isAutoRepeat())
        return;
    note_caps_lock(event);
    Event out;
    out.kind = pressed ? Kind::key : Kind::key_up;
    out.ms = event_ms(event);
    out.modifiers = modifiers_of(event.modifiers());
    if (pressed && event.key() == Qt::Key_AltGr)
        out.modifiers |= alt_gr;
    out.repeat = event.isAutoRepeat();
    const auto named = std::find_if(std::begin(named_keys), std::end(named_keys),
                                    [&](const NamedKey& key) { return key.key == event.key(); });
    if (named != std::end(named_keys)) {
        out.key = named->code;
        out.character = named->character;
    } else {
        out.key = typing_key_code(event);
        out.character = typed_character(event);
        if (out.key == unknown_key && !out.character)
            return;     // volume, brightness and the like
    }
    append_event(out);
}

void append_composed_text(const QString& text)
{
    if (text.isEmpty())
        return;
    Event out;
    out.ms = steady_ms();
    out.key = unknown_key;
    for (uint character : text.toUcs4()) {
        out.kind = Kind::key;
        out.character = character;
        append_event(out);
    }
    out.kind = Kind::key_up;
    append_event(out);
}

}  // namespace canvora::host
