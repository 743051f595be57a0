#pragma once
#include "fileio/formats/file_contents.h"
#include "fileio/native/native_reader.h"
#include "fileio/native/native_writer.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/program_files.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/small_pool.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"
#include "shapes/paths/shape_changes.h"

#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <string>
#include <vector>

// Documents that hold all that a native file can, and messages that are read by the test.
namespace canvora {

struct NativeDocuments : SmallPool {
    using Bytes = std::vector<uint8_t>;

    static inline std::vector<int16_t> shown;       // alerts; the texts of messages are in `texts`
    static inline std::vector<std::string> texts;
    std::mt19937 random{1};
    const std::string path = user_data_folder() + "Picture.RIF";

    void SetUp() override
    {
        SmallPool::SetUp();
        register_shape_objects();
        app_res_file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
        alert_answer = [](int16_t alert, const std::string& text) {
            shown.push_back(alert);
            texts.push_back(text);
            return 1;
        };
        shown.clear();
        texts.clear();
        std::filesystem::remove(path);
    }
    void TearDown() override
    {
        alert_answer = nullptr;
        mtb_close_res_file(app_res_file);
        app_res_file = no_res_file;
        SmallPool::TearDown();
    }

    int any(int below) { return int(random() % unsigned(below)); }

    // Smooth with some noise, so that every way of coding rows is used.
    void paint(TiledBuffer& plane, const Rect& rect, uint32_t top_bits)
    {
        std::vector<uint32_t> row(size_t(rect_width(rect)));
        for (int y = rect.top; y < rect.bottom; ++y) {
            const int kind = any(4);
            for (size_t x = 0; x < row.size(); ++x) {
                const uint32_t smooth = uint32_t(x / 3 + y) & 0xFF, noise = random();
                row[x] = (kind == 0 ? 0x204060 : kind == 1 ? noise : smooth * 0x010101 + (noise & 0x010101)) & 0xFFFFFF;
                row[x] |= top_bits & (kind == 2 ? 0 : noise << 8 | 0x01000000);
            }
            write_tiled_row(plane, y, rect.left, row);
        }
    }
    void paint_mask(Picture& owner, std::string_view name)
    {
        MaskPlane& mask = owner.masks.planes.emplace_back();
        ASSERT_TRUE(new_tiled_buffer(mask.plane, (owner.width + 3) / 4, owner.height));
        Bytes row(size_t(owner.width));
        for (int y = 0; y < owner.height; ++y) {
            for (uint8_t& byte : row)
                byte = any(5) ? 255 : uint8_t(random());
            write_plane_row(mask.plane, y, 0, row);
        }
        mask.name = name;
        mask.shown = any(2);
        mask.opacity = uint16_t(random());
        mask.color = random();
    }

    Owned<Picture> painted(int height, int width)
    {
        Owned<Picture> picture = new_document_picture(height, width, path_to_spec(path));
        paint(picture->image, whole_picture(*picture), 0);
        for (int y = 0; y < height; ++y) {          // no selection
            std::vector<uint32_t> row(size_t(width), 0);
            read_tiled_row(picture->image, y, 0, row);
            for (uint32_t& pixel : row)
                pixel |= 0xFF000000;
            write_tiled_row(picture->image, y, 0, row);
        }
        return picture;
    }

    Picture& add_floater(Group& group, int top, int left, int height, int width, std::string_view name)
    {
        Owned<Picture> floater = new_picture(height, width);
        paint(floater->image, whole_picture(*floater), 0xFF000000);
        floater->bounds = make_rect(top, left, top + height, left + width);
        floater->name = name;
        Picture& added = *floater;
        append_object(group, std::move(floater));
        return added;
    }
    static Group& add_group(Group& group, std::string_view name)
    {
        Owned<Group> inner(new Group);
        inner->name = name;
        Group& added = *inner;
        append_object(group, std::move(inner));
        return added;
    }

    bool save(const Picture& document)
    {
        std::unique_ptr<OpenFile> file;
        return create_typed_file(path_to_spec(path), file) == file_good &&
               write_native_document(document, *file) == SaveFailure::none && check_native_document(*file) &&
               close_file_pb(std::move(file)) == file_good;
    }
    Owned<Picture> open(const std::string& from)
    {
        FileRef file;
        if (open_file(from, false, file) != file_good)
            return nullptr;
        Owned<Picture> document = read_native_document(path_to_spec(from), file).document;
        mtb_pb_close(file);
        return document;
    }
    Owned<Picture> reopened(const Picture& document) { return save(document) ? open(path) : nullptr; }
    Owned<Picture> opened(const Bytes& bytes)
    {
        const std::string damaged = user_data_folder() + "Damaged.RIF";
        std::ofstream(damaged, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()),
                                                       std::streamsize(bytes.size()));
        return open(damaged);
    }
    Bytes saved_bytes() const
    {
        std::ifstream in(path, std::ios::binary);
        return Bytes(std::istreambuf_iterator<char>(in), {});
    }
};

}  // namespace canvora
