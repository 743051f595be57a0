#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The desktop's clipboard.

namespace canvora {

struct ClipboardPicture {
    int height = 0, width = 0;
    std::vector<uint32_t> pixels;       // 0x00RRGGBB
};

inline int clipboard_change_count = 0;      // goes up whenever another program copies

bool get_clipboard_picture(ClipboardPicture& out);
bool put_clipboard_picture(const ClipboardPicture& picture);        // for other programs
std::string get_clipboard_text();
void put_clipboard_text(std::string_view text);

}  // namespace canvora
