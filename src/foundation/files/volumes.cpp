/*
 * Answers questions about a volume and flushes it. When the volume can't be queried, the answers
 * are the cautious ones: no free space, and locked.
 */
#include "foundation/files/volumes.h"

#include "platform/files/files.h"

#include <fcntl.h>
#include <unistd.h>

namespace canvora {

int64_t volume_free_bytes(int16_t volume)
{
    Volume info;
    return volume_info(volume, info) ? info.free_bytes : 0;
}

bool volume_is_locked(int16_t volume)
{
    Volume info;
    return !volume_info(volume, info) || info.locked;
}

void flush_volume(int16_t volume)
{
    // syncfs takes any open descriptor on the file system, so a folder opened for reading will do.
    const int folder = open(folder_path(volume, 0).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0)
        return;
    syncfs(folder);
    close(folder);
}

}  // namespace canvora
