"""What xdotool can't do: read the screen quickly, and ask a window whether its program still takes events."""

from ctypes import CDLL, CFUNCTYPE, Structure, byref, c_char_p, c_int, c_long, c_ulong, c_void_p, string_at

CLIENT_MESSAGE, STRUCTURE_NOTIFY, Z_PIXMAP, ALL_PLANES = 33, 1 << 17, 2, 0xFFFFFFFF
IGNORE_ERROR = CFUNCTYPE(c_int, c_void_p, c_void_p)(lambda *_: 0)     # the window of a crashed program is gone


class Message(Structure):
    _fields_ = [("type", c_int), ("serial", c_ulong), ("sent", c_int), ("display", c_void_p), ("window", c_ulong),
                ("kind", c_ulong), ("format", c_int), ("data", c_long * 5), ("rest_of_event", c_long * 12)]


class Segment(Structure):
    _fields_ = [("number", c_ulong), ("id", c_int), ("address", c_void_p), ("read_only", c_int)]


class Display:
    def __init__(self):
        self.x = x = CDLL("libX11.so.6")
        x.XOpenDisplay.restype = c_void_p
        self.connection = c_void_p(x.XOpenDisplay(None))
        self.root = x.XDefaultRootWindow(self.connection)
        self.width, self.height = x.XDisplayWidth(self.connection, 0), x.XDisplayHeight(self.connection, 0)
        self.pings = 0
        x.XSelectInput(self.connection, self.root, STRUCTURE_NOTIFY)     # answers go to the root window
        x.XSetErrorHandler(IGNORE_ERROR)
        self.share_memory()

    def atom(self, name):
        return self.x.XInternAtom(self.connection, c_char_p(name), False)

    def ping(self, window):
        self.pings += 1
        message = Message(type=CLIENT_MESSAGE, window=window, kind=self.atom(b"WM_PROTOCOLS"), format=32,
                          data=(self.atom(b"_NET_WM_PING"), self.pings, window))
        self.x.XSendEvent(self.connection, window, False, 0, byref(message))

    def was_answered(self):
        message = Message()
        while self.x.XPending(self.connection):
            self.x.XNextEvent(self.connection, byref(message))
            if message.type == CLIENT_MESSAGE and message.data[1] == self.pings:
                return True
        return False

    def share_memory(self):
        """Through the connection a screen would take longer than the program takes for a step."""
        c, self.extension = CDLL(None), CDLL("libXext.so.6")
        c.shmat.restype = self.extension.XShmCreateImage.restype = c_void_p
        number = c.shmget(0, self.width * self.height * 4, 0o600)
        self.segment = Segment(id=number, address=c.shmat(number, None, 0))
        c.shmctl(number, 0, None)       # is removed when the last user ends
        self.image = c_void_p(self.extension.XShmCreateImage(
            self.connection, None, 24, Z_PIXMAP, c_void_p(self.segment.address), byref(self.segment), self.width, self.height))
        self.extension.XShmAttach(self.connection, byref(self.segment))

    def look(self):
        """Returns the screen's pixels, row after row."""
        self.extension.XShmGetImage(self.connection, self.root, self.image, 0, 0, ALL_PLANES)
        return memoryview(string_at(self.segment.address, self.width * self.height * 4)).cast("I")
