/*
 * Turns a font request and UTF-8 text into pixels, widths and outlines; fontconfig chooses the
 * files and FreeType reads them. Drawing and measuring share one path: the request finds its sized
 * font, characters are taken off the text one by one, and each glyph comes from that font's cache
 * or is rasterised from a face that has the character. Outlines skip the glyph cache and read the
 * face in font units. Typefaces, faces and glyphs are kept in globals without a lock, so calls
 * must not overlap.
 */
#include "platform/host/host.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>
#include <unordered_map>
#include <utility>

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

// Text straight from the font files, so that a display, its scale and the desktop's font
// settings change no pixel. A glyph is rasterised once for each quarter of a pixel it may
// start at, then only its coverage is mixed into the frame.

namespace canvora::host {
namespace {

FT_Library font_library()
{
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    return library;
}

// One font file opened. Slanted when the family has no italic of its own.
struct Face {
    std::string file;
    int index = 0;
    bool slanted = false;
    FT_Face ft = nullptr;
};

// The result points into a list that keeps its entries, so it stays good while the list grows. The
// pattern stays the caller's.
Face* open_face(FcPattern* pattern)
{
    static std::vector<std::unique_ptr<Face>> faces;
    FcChar8* file = nullptr;
    int index = 0, outline = 0;
    if (FcPatternGetString(pattern, FC_FILE, 0, &file) != FcResultMatch ||
        FcPatternGetBool(pattern, FC_OUTLINE, 0, &outline) != FcResultMatch || !outline)
        return nullptr;
    FcPatternGetInteger(pattern, FC_INDEX, 0, &index);
    FcMatrix* matrix = nullptr;
    // Fontconfig adds a sheared matrix when it offers an upright file for an italic request. Only
    // its presence counts; the amount comes from `slant` below.
    const bool slanted = FcPatternGetMatrix(pattern, FC_MATRIX, 0, &matrix) == FcResultMatch && matrix->xy != 0;
    const std::string path = reinterpret_cast<const char*>(file);
    for (const auto& face : faces) {
        if (face->file == path && face->index == index && face->slanted == slanted)
            return face->ft ? face.get() : nullptr;
    }
    // A file that can't be opened is kept too, so that it isn't tried for every character.
    faces.push_back(std::make_unique<Face>(Face{path, index, slanted, nullptr}));
    if (FT_New_Face(font_library(), path.c_str(), index, &faces.back()->ft) != 0) {
        faces.back()->ft = nullptr;
        return nullptr;
    }
    return faces.back().get();
}

// The best file for a family, weight and slant, then those that help out for characters it
// lacks; these are looked for only when the first one is missed.
struct FreeFontSet {
    void operator()(FcFontSet* set) const { FcFontSetDestroy(set); }
};
struct Typeface {
    std::string family;
    int weight = 400;
    bool italic = false;
    Face* first = nullptr;
    std::unique_ptr<FcFontSet, FreeFontSet> others;
};

std::vector<std::unique_ptr<Typeface>> typefaces;

// The caller destroys the pattern. Weights are converted from the OpenType scale: 400 becomes
// fontconfig's 80 and 700 its 200.
FcPattern* search_pattern(const Typeface& typeface)
{
    FcPattern* pattern = FcPatternCreate();
    FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(typeface.family.c_str()));
    FcPatternAddInteger(pattern, FC_WEIGHT, FcWeightFromOpenType(typeface.weight));
    FcPatternAddInteger(pattern, FC_SLANT, typeface.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(pattern, FC_OUTLINE, FcTrue);
    FcPatternAddBool(pattern, FC_VARIABLE, FcFalse);
    FcConfigSubstitute(nullptr, pattern, FcMatchPattern);
    FcDefaultSubstitute(pattern);
    return pattern;
}

Typeface& find_typeface(const Font& font)
{
    for (const auto& typeface : typefaces) {
        if (typeface->family == font.family && typeface->weight == font.weight && typeface->italic == font.italic)
            return *typeface;
    }
    // Stored before the search, so a family without a usable file is remembered with a null
    // `first` and not matched again.
    typefaces.push_back(std::make_unique<Typeface>(Typeface{font.family, font.weight, font.italic, nullptr, nullptr}));
    Typeface& typeface = *typefaces.back();
    FcPattern* pattern = search_pattern(typeface);
    FcResult result = FcResultNoMatch;
    if (FcPattern* match = FcFontMatch(nullptr, pattern, &result)) {
        typeface.first = open_face(match);
        FcPatternDestroy(match);
    }
    FcPatternDestroy(pattern);
    return typeface;
}

// The face that has the character, else the first with its "missing" box. Null: no fonts at all.
Face* face_with(Typeface& typeface, char32_t character)
{
    if (typeface.first && FT_Get_Char_Index(typeface.first->ft, character))
        return typeface.first;
    FcPattern* pattern = search_pattern(typeface);
    FcResult result = FcResultNoMatch;
    // Sorting the fonts is slow, so the list is kept with the typeface. FcTrue leaves out fonts
    // that add no characters to those before them.
    if (!typeface.others)
        typeface.others.reset(FcFontSort(nullptr, pattern, FcTrue, nullptr, &result));
    Face* found = typeface.first;
    for (int i = 0; typeface.others && i < typeface.others->nfont; ++i) {
        FcCharSet* characters = nullptr;
        if (FcPatternGetCharSet(typeface.others->fonts[i], FC_CHARSET, 0, &characters) != FcResultMatch ||
            !FcCharSetHasChar(characters, character))
            continue;
        // A sorted entry describes the bare font. Merged with the search it also carries
        // configured extras, such as the shear that open_face looks for.
        FcPattern* full = FcFontRenderPrepare(nullptr, pattern, typeface.others->fonts[i]);
        Face* face = open_face(full);
        FcPatternDestroy(full);
        if (face) {
            found = face;
            break;
        }
    }
    FcPatternDestroy(pattern);
    if (static bool told = false; !found && !std::exchange(told, true))
        std::fputs("Canvora finds no font, so it can't show any text. On Debian, install fonts-inter.\n", stderr);
    return found;
}

// As built, it is blank: no size and no advance. A rasterise that fails early gives this, and it
// is cached and drawn as nothing.
struct Glyph {
    int left = 0, top = 0;              // from the pen's pixel and the baseline
    int width = 0, height = 0;
    double advance = 0;                 // unhinted
    std::vector<uint8_t> coverage;
};

struct SizedFont {
    Font font;
    std::unordered_map<uint32_t, Glyph> glyphs;     // by character x 4 + quarter
};

std::vector<std::unique_ptr<SizedFont>> sized_fonts;   // latest used last
size_t cached_bytes = 0;
constexpr size_t most_cached_bytes = 16 << 20;

// The limit is checked here, and only for a font not yet cached, so no glyph vanishes while a text
// is drawn. The reference holds until a later call empties the cache.
SizedFont& find_sized_font(const Font& font)
{
    for (size_t i = sized_fonts.size(); i-- > 0;) {
        if (sized_fonts[i]->font == font) {
            std::rotate(sized_fonts.begin() + i, sized_fonts.begin() + i + 1, sized_fonts.end());
            return *sized_fonts.back();
        }
    }
    if (cached_bytes > most_cached_bytes) {
        sized_fonts.clear();
        cached_bytes = 0;
    }
    sized_fonts.push_back(std::make_unique<SizedFont>(SizedFont{font, {}}));
    return *sized_fonts.back();
}

constexpr FT_Matrix slant = {0x10000, 0x3333, 0, 0x10000};     // 0.2 to the right for each unit up

Glyph rasterise(const Font& font, char32_t character, int quarter)
{
    Glyph glyph;
    Face* face = face_with(find_typeface(font), character);
    const int pixels = std::clamp(font.pixels, 1, 2000);
    // The size is set every time because one face serves all sizes. Light hinting moves outlines
    // only vertically, so the quarter offsets keep their meaning; embedded bitmaps are left aside,
    // since what follows needs an outline.
    if (!face || FT_Set_Pixel_Sizes(face->ft, 0, FT_UInt(pixels)) != 0 ||
        FT_Load_Char(face->ft, character, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP) != 0)
        return glyph;
    FT_GlyphSlot slot = face->ft->glyph;
    // From 16.16 fixed point to whole 64ths of a pixel: 7.3 pixels are 478412, then 467, then
    // 7.296875. It is set before the format check, so that a glyph without an outline still moves
    // the pen.
    glyph.advance = (slot->linearHoriAdvance >> 10) / 64.0;
    if (slot->format != FT_GLYPH_FORMAT_OUTLINE)
        return glyph;
    if (face->slanted)
        FT_Outline_Transform(&slot->outline, &slant);
    // Outline units are 64ths of a pixel, so quarter 3 moves it by 48, or 0.75.
    FT_Outline_Translate(&slot->outline, quarter * 16, 0);
    if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL) != 0)
        return glyph;
    const FT_Bitmap& bitmap = slot->bitmap;
    glyph.left = slot->bitmap_left;
    // FreeType counts upward and the frame downward: a top row 9 above the baseline gives -9.
    glyph.top = -slot->bitmap_top;
    glyph.width = int(bitmap.width);
    glyph.height = int(bitmap.rows);
    glyph.coverage.resize(size_t(glyph.width) * glyph.height);
    for (int y = 0; y < glyph.height; ++y)
        std::copy_n(bitmap.buffer + ptrdiff_t(y) * bitmap.pitch, glyph.width, &glyph.coverage[size_t(y) * glyph.width]);
    return glyph;
}

// The quarter must be 0 to 3, or the keys of neighbouring characters collide. The advance is the
// same for all four. The reference outlasts later insertions.
const Glyph& find_glyph(SizedFont& font, char32_t character, int quarter)
{
    const auto [place, added] = font.glyphs.try_emplace(uint32_t(character) * 4 + quarter);
    if (added) {
        place->second = rasterise(font.font, character, quarter);
        cached_bytes += place->second.coverage.size() + sizeof(Glyph);
    }
    return place->second;
}

// Takes one character off UTF-8 text. Bytes that are none give U+FFFD each.
char32_t take_character(std::string_view& text)
{
    // Past the end a 0 is read, which is no continuation byte, so a character cut off there counts
    // as bad.
    const auto byte = [&](size_t i) { return i < text.size() ? uint8_t(text[i]) : 0; };
    const uint8_t first = byte(0);
    const int length = first < 0x80 ? 1 : first >> 5 == 6 ? 2 : first >> 4 == 14 ? 3 : first >> 3 == 30 ? 4 : 0;
    // Keeps the lead byte's share of the bits. E2 82 AC has length 3 and gives 2, then 0x82, then
    // 0x20AC, the euro sign.
    char32_t character = length == 1 ? first : first & (0x7F >> length);
    bool good = length > 0;
    for (int i = 1; i < length; ++i) {
        good = good && byte(i) >> 6 == 2;
        character = character << 6 | (byte(i) & 0x3F);
    }
    // Refuses spellings longer than needed, such as C0 80 for 0, and the surrogates D800 to DFFF,
    // which have 0x1B above their low 11 bits.
    constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    good = good && character >= smallest[length] && character <= 0x10FFFF && character >> 11 != 0x1B;
    // Of a bad sequence only one byte is dropped, so a good character right behind it is still
    // read. The text must not be empty; both callers check that.
    text.remove_prefix(good ? length : 1);
    return good ? character : 0xFFFD;
}

// Controls, joiners and direction marks take no room, even in fonts that draw them.
bool is_invisible(char32_t c)
{
    return c < 0x20 || (c >= 0x7F && c < 0xA0) || c == 0xAD || (c >= 0x200B && c <= 0x200F) ||
           (c >= 0x2028 && c <= 0x202E) || (c >= 0x2060 && c <= 0x206F) || (c >= 0xFE00 && c <= 0xFE0F) || c == 0xFEFF;
}

// Red and blue share one multiplication: blue times 256 is at most 0xFF00, so it doesn't reach
// red's bits. The two weights add up to 256, so no channel overflows.
void mix_run(uint32_t* __restrict pixels, const uint8_t* __restrict coverage, int count, uint32_t color)
{
    for (int i = 0; i < count; ++i) {
        const uint32_t above = coverage[i] + (coverage[i] >> 7);    // 0 to 256: full means full
        const uint32_t below = 256 - above;
        const uint32_t red_blue = (pixels[i] & 0xFF00FF) * below + (color & 0xFF00FF) * above;
        const uint32_t green = (pixels[i] & 0x00FF00) * below + (color & 0x00FF00) * above;
        pixels[i] = (red_blue >> 8 & 0xFF00FF) | (green >> 8 & 0x00FF00);
    }
}

void mix_glyph(const Image& onto, const Area& clip, const Glyph& glyph, int x, int y, uint32_t color)
{
    const int left = std::max({x + glyph.left, clip.left, 0});
    const int right = std::min({x + glyph.left + glyph.width, clip.right, onto.width});
    const int top = std::max({y + glyph.top, clip.top, 0});
    const int bottom = std::min({y + glyph.top + glyph.height, clip.bottom, onto.height});
    // A blank glyph has no columns between left and right, so its empty coverage isn't indexed.
    for (int row = top; row < bottom && left < right; ++row) {
        const uint8_t* coverage = &glyph.coverage[size_t(row - y - glyph.top) * glyph.width];
        mix_run(onto.pixels + ptrdiff_t(row) * onto.row + left, coverage + (left - x - glyph.left), right - left, color);
    }
}

}  // namespace

void draw_text(const Image& onto, const Area& clip, const Font& font, double x, int y, std::string_view text,
               uint32_t rgb)
{
    SizedFont& sized = find_sized_font(font);
    // One font size beyond the edge is still looked at, as a glyph may reach left of its pen.
    while (!text.empty() && x < std::min(clip.right, onto.width) + font.pixels) {
        const char32_t character = take_character(text);
        if (is_invisible(character))
            continue;
        // Rounds to the nearest quarter: 10.4 gives 42, which is pixel 10 and quarter 2. This
        // holds below 0 too: -0.25 gives -1, which is pixel -1 and quarter 3. The bound keeps a
        // start far to the left within int.
        const int quarters = int(std::floor(std::max(x, -1e6) * 4 + 0.5));
        const Glyph& glyph = find_glyph(sized, character, quarters & 3);
        mix_glyph(onto, clip, glyph, quarters >> 2, y, rgb);
        x += glyph.advance;
    }
}

// The pen's travel, not the extent of the ink. Like draw_text it adds plain advances without
// kerning, so the two agree.
double text_width(const Font& font, std::string_view text)
{
    SizedFont& sized = find_sized_font(font);
    double width = 0;
    while (!text.empty()) {
        const char32_t character = take_character(text);
        if (!is_invisible(character))
            width += find_glyph(sized, character, 0).advance;
    }
    return width;
}

// Points are in pixels from the pen on the baseline, with y downward. A glyph without contours,
// such as a space, gives an empty path; nullopt means there is no outline.
std::optional<std::vector<PathSegment>> glyph_outline(const Font& font, char32_t character, double& advance)
{
    advance = 0;
    Face* face = face_with(find_typeface(font), character);
    const FT_UInt glyph = face ? FT_Get_Char_Index(face->ft, character) : 0;
    // Unlike in drawing, a character that no font has gives nothing here, not the "missing" box.
    // Unscaled loading also leaves out hinting.
    if (glyph == 0 || FT_Load_Glyph(face->ft, glyph, FT_LOAD_NO_SCALE) != 0)
        return std::nullopt;
    FT_GlyphSlot slot = face->ft->glyph;
    // With 2048 units to the em and 16 pixels, 1024 units become 8 pixels.
    const double scale = double(font.pixels) / face->ft->units_per_EM;
    advance = slot->metrics.horiAdvance * scale;
    if (slot->format != FT_GLYPH_FORMAT_OUTLINE)
        return std::nullopt;
    if (face->slanted)
        FT_Outline_Transform(&slot->outline, &slant);

    struct Drawing {
        std::vector<PathSegment> path;
        double scale = 1, x = 0, y = 0;     // the pen

        // FreeType doesn't report the end of a contour, so it is closed at the next move, and once
        // more after the last.
        void end_contour()
        {
            if (!path.empty())
                path.push_back({PathSegment::Kind::close, {}, {}});
        }
        void add(PathSegment::Kind kind, std::initializer_list<const FT_Vector*> points)
        {
            PathSegment segment{kind, {}, {}};
            int i = 0;
            for (const FT_Vector* point : points) {
                x = segment.x[i] = point->x * scale;
                y = segment.y[i++] = -point->y * scale;
            }
            path.push_back(segment);
        }
    } drawing;
    drawing.scale = scale;

    using Kind = PathSegment::Kind;
    FT_Outline_Funcs steps = {};
    steps.move_to = [](const FT_Vector* to, void* user) {
        static_cast<Drawing*>(user)->end_contour();
        static_cast<Drawing*>(user)->add(Kind::move, {to});
        return 0;
    };
    steps.line_to = [](const FT_Vector* to, void* user) {
        static_cast<Drawing*>(user)->add(Kind::line, {to});
        return 0;
    };
    steps.cubic_to = [](const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* user) {
        static_cast<Drawing*>(user)->add(Kind::cubic, {first, second, to});
        return 0;
    };
    // A curve with one control point is a cubic whose two lie two thirds of the way to it.
    steps.conic_to = [](const FT_Vector* control, const FT_Vector* to, void* user) {
        Drawing& d = *static_cast<Drawing*>(user);
        const double x = control->x * d.scale, y = -control->y * d.scale;
        const double end_x = to->x * d.scale, end_y = -to->y * d.scale;
        // From 0 to 12 with the control at 9, the cubic's controls lie at 6 and 10. The pen must
        // still hold the start here, so it is moved afterwards.
        d.path.push_back({Kind::cubic,
                          {d.x + (x - d.x) * 2 / 3, end_x + (x - end_x) * 2 / 3, end_x},
                          {d.y + (y - d.y) * 2 / 3, end_y + (y - end_y) * 2 / 3, end_y}});
        d.x = end_x;
        d.y = end_y;
        return 0;
    };
    if (FT_Outline_Decompose(&slot->outline, &steps, &drawing) != 0)
        return std::nullopt;
    drawing.end_contour();
    return std::move(drawing.path);
}

std::vector<std::string> font_families()
{
    std::vector<std::string> families;
    FcPattern* outlines = FcPatternCreate();
    FcPatternAddBool(outlines, FC_OUTLINE, FcTrue);
    FcObjectSet* wanted = FcObjectSetBuild(FC_FAMILY, nullptr);
    if (FcFontSet* fonts = FcFontList(nullptr, outlines, wanted)) {
        for (int i = 0; i < fonts->nfont; ++i) {
            FcChar8* family = nullptr;
            if (FcPatternGetString(fonts->fonts[i], FC_FAMILY, 0, &family) == FcResultMatch)
                families.push_back(reinterpret_cast<const char*>(family));
        }
        FcFontSetDestroy(fonts);
    }
    FcObjectSetDestroy(wanted);
    FcPatternDestroy(outlines);
    std::sort(families.begin(), families.end());
    families.erase(std::unique(families.begin(), families.end()), families.end());
    return families;
}

// Asks about installed fonts without substitution, so a family that is merely slanted for italics
// gives false.
bool has_font_style(const std::string& family, bool bold, bool italic)
{
    FcPattern* pattern = FcPatternCreate();
    FcPatternAddString(pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(family.c_str()));
    FcObjectSet* wanted = FcObjectSetBuild(FC_WEIGHT, FC_SLANT, nullptr);
    bool found = false;
    if (FcFontSet* fonts = FcFontList(nullptr, pattern, wanted)) {
        for (int i = 0; i < fonts->nfont; ++i) {
            int weight = 0, slant = 0;
            // Bold starts at demibold, OpenType's 600, and oblique counts as italic.
            found |= FcPatternGetInteger(fonts->fonts[i], FC_WEIGHT, 0, &weight) == FcResultMatch &&
                     FcPatternGetInteger(fonts->fonts[i], FC_SLANT, 0, &slant) == FcResultMatch &&
                     (weight >= FC_WEIGHT_DEMIBOLD) == bold && (slant != FC_SLANT_ROMAN) == italic;
        }
        FcFontSetDestroy(fonts);
    }
    FcObjectSetDestroy(wanted);
    FcPatternDestroy(pattern);
    return found;
}

}  // namespace canvora::host
