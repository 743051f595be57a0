"""A hand without a plan. It knows no command or dialog: it aims at letters and signs, above all where something just appeared."""

import string

MODIFIERS = ["shift", "ctrl", "alt", "space"]
KEYS = [*string.ascii_lowercase, *string.digits, *"""Return KP_Enter Escape Tab BackSpace Delete Left Right Up Down Home End Prior Next
        space minus equal period comma slash bracketleft bracketright F1 F2 F5 F10""".split()]
TEXTS = ["0", "1", "2", "7", "50", "100", "360", "999", "minus 1", "period 5", "3 2 7 6 8", "9 " * 11, "x", "w " * 40, "BackSpace"]
LET_GO = "mouseup 1 mouseup 2 mouseup 3 keyup " + " ".join(MODIFIERS)
DONT_SAVE = "mousemove 695 538 click 1"
QUITTING = [LET_GO, "key Escape Escape ctrl+period", "key ctrl+q", *[DONT_SAVE] * 6, "key Return"]
# Left, right and height of the menu bar, and of the palettes' strips as they stand at the first start.
MENU_TITLES = [(10, 560, 10)] * 3 + [(1355, 1585, 50), (1355, 1585, 412), (1355, 1555, 662)]
DRAWING = ["mousemove 500 300 mousedown 1", "mousemove 700 320", "mousemove 620 460", "mouseup 1"]
FLOATING = ["mousemove 560 380 mousedown 1", "mousemove 400 300", "mouseup 1"]
TOOL_BUTTONS = [(x, y) for x in (25, 55) for y in range(62, 280, 30)]


def contrast(a, b):
    """More than that of a texture or a disabled item."""
    return abs((a & 0xFF00) - (b & 0xFF00)) > 0x4800


class Hand:
    def __init__(self, random, display):
        self.random, self.display = random, display

    def aim(self, before=None):
        """Returns a point on a letter or a sign; if possible one that has changed since the screen `before`."""
        now, width = self.display.look(), self.display.width
        for _ in range(0 if before and before.obj == now.obj else 60000):
            at = int(self.random.random() * (len(now) - width))
            if (not before or now[at] != before[at]) and contrast(now[at], now[at + 1]) and contrast(now[at], now[at + width]):
                return at % width, at // width
        return self.aim() if before else self.in_middle()

    def in_middle(self):
        return tuple(int(self.random.gauss(0.42, 0.12) % 1 * size) for size in (self.display.width, self.display.height))

    def drag(self, x, y):
        reach = self.random.choice([4, 40, 120, 600])
        yield f"mousemove {x} {y} mousedown 1"
        for _ in range(self.random.randint(1, 3)):
            x, y = (max(0, along + self.random.randint(-reach, reach)) for along in (x, y))
            yield f"mousemove {x} {y}" + (f" key {self.key()}" if self.random.random() < 0.05 else "")
        yield "mouseup 1"

    def key(self):
        key = self.random.choice(["", "", "", "ctrl+", "ctrl+", "shift+", "ctrl+shift+", "alt+", "ctrl+alt+"]) + self.random.choice(KEYS)
        return "ctrl+z" if key == "ctrl+q" or key.startswith("ctrl+alt+F") else key

    def gesture(self, x, y, drags=25):
        """One thing done at a point, now and then with modifiers held."""
        held = " ".join(self.random.sample(MODIFIERS, self.random.choice([0] * 9 + [1, 1, 2])))
        move = f"mousemove {x} {y}"
        steps = self.random.choices(*zip(
            ([f"{move} click --delay 1 1"], 40),
            ([f"{move} click --repeat 2 --delay 20 1"], 8),
            ([f"{move} click {self.random.randint(2, 3)}"], 2),
            ([f"{move} click --repeat {self.random.randint(1, 6)} --delay 1 {self.random.randint(4, 7)}"], 4),
            ([f"{move} click --repeat 2 --delay 20 1 key --delay 1 {self.random.choice(TEXTS)}"], 8),
            ([f"key {self.key()}"], 8),
            (self.drag(x, y), drags)))[0]
        if held:
            yield f"keydown {held}"
        yield from steps
        if held:
            yield f"keyup {held}"

    def use_what_appeared(self, before, most):
        for _ in range(self.random.randint(0, most)):
            yield from self.gesture(*self.aim(before if self.random.random() < 0.75 else None), drags=10)     # or a palette beside it
        yield self.random.choice(["key Return", "key Return", "key Return Escape", "key Escape"])

    def choose_from_menu(self):
        left, right, y = self.random.choice(MENU_TITLES)
        first = before = self.display.look()
        yield f"mousemove {self.random.randint(left, right)} {y} mousedown 1"
        for _ in range(2):      # the second reaches into a submenu
            point, before = self.aim(before), self.display.look()
            yield "mousemove %d %d sleep 0.2" % point
        yield "mouseup 1"
        yield from self.use_what_appeared(first, 5)

    def press_something(self):
        before = self.display.look()
        yield from self.gesture(*self.aim())
        yield from self.use_what_appeared(before, 4)

    def press_shortcut(self):
        before = self.display.look()
        yield f"key {self.key()}"
        yield from self.use_what_appeared(before, 1)

    def work_in_document(self):
        yield self.random.choice([f"key {self.random.choice(string.ascii_lowercase)}",      # most letters choose a tool
                                  "mousemove %d %d click --delay 1 1" % self.random.choice(TOOL_BUTTONS)])
        for _ in range(self.random.randint(1, 4)):
            yield from self.gesture(*self.in_middle(), drags=120)

    def steps(self):
        yield "key ctrl+n"
        yield "key Return"
        for tool in "b" + "".join(self.random.sample(["of", "rf", "j", "q", "l"], 2)):      # most commands need something to work on
            yield f"key {tool}"
            yield from (FLOATING if tool == "f" else DRAWING)
        while True:
            yield from self.random.choice([self.choose_from_menu] * 5 + [self.press_something] * 3 + [self.press_shortcut]
                                          + [self.work_in_document] * 2)()
