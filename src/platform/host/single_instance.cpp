#include "platform/host/single_instance.h"

#include "platform/host/host.h"

#include <cctype>
#include <cerrno>
#include <chrono>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <map>
#include <thread>
#include <vector>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace canvora {
namespace {

// A hand-over is one packet for each document, its absolute path, followed by
// `end_of_list`. The first copy answers the end with `accepted`.
constexpr char end_of_list = '.', accepted = '+';
constexpr size_t most_documents = 10000;
constexpr auto patience = std::chrono::seconds(20);

int folder = -1, lock_file = -1, listener = -1;
std::string base_name;
std::map<int, std::vector<std::string>> visitors;   // documents received so far, by socket

// Only a folder that belongs to the user alone may hold the socket.
int open_own_folder(const std::string& path, mode_t forbidden)
{
    const int descriptor = open(path.c_str(), O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    struct stat info = {};
    if (descriptor >= 0 && fstat(descriptor, &info) == 0 && info.st_uid == geteuid() && !(info.st_mode & forbidden))
        return descriptor;
    if (descriptor >= 0)
        close(descriptor);
    return -1;
}

int open_runtime_folder()
{
    if (const char* given = getenv("XDG_RUNTIME_DIR"); given && *given == '/') {
        if (const int descriptor = open_own_folder(given, 022); descriptor >= 0)
            return descriptor;
    }
    const char* temporary = getenv("TMPDIR");
    const std::string path = std::string(temporary && *temporary == '/' ? temporary : "/tmp") + "/canvora-"
                             + std::to_string(geteuid());
    mkdir(path.c_str(), 0700);
    return open_own_folder(path, 077);
}

std::string name_for_display()
{
    std::string name = "canvora";
    for (const char* variable : {"WAYLAND_DISPLAY", "DISPLAY"}) {
        const char* display = getenv(variable);
        if (!display || !*display)
            continue;
        name += '-';
        for (const char* c = display; *c; ++c)
            name += isalnum(uint8_t(*c)) ? *c : '_';
    }
    return name.substr(0, 60);      // has to fit a socket's address
}

// Through the open folder, because a socket's address is too short for long paths.
sockaddr_un socket_address()
{
    sockaddr_un address = {};
    address.sun_family = AF_UNIX;
    snprintf(address.sun_path, sizeof address.sun_path, "/proc/self/fd/%d/%s.socket", folder, base_name.c_str());
    return address;
}

bool is_same_user(int connection)
{
    ucred peer = {};
    socklen_t size = sizeof peer;
    return getsockopt(connection, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid();
}

void dismiss(int connection)
{
    host::unwatch(connection);
    visitors.erase(connection);
    close(connection);
}

void read_documents(int connection)
{
    std::vector<std::string>& documents = visitors[connection];
    char packet[PATH_MAX];
    for (;;) {
        // Returns the packet's full length, also when it doesn't fit.
        const ssize_t length = recv(connection, packet, sizeof packet, MSG_DONTWAIT | MSG_TRUNC);
        if (length < 0 && (errno == EAGAIN || errno == EINTR))
            return;
        if (length == 1 && packet[0] == end_of_list) {
            host::Event event;
            event.kind = host::Kind::open_documents;
            event.paths = std::move(documents);
            host::inject(event);
            host::raise();
            [[maybe_unused]] const ssize_t sent = send(connection, &accepted, 1, MSG_DONTWAIT | MSG_NOSIGNAL);
            return dismiss(connection);
        }
        const bool is_path = length > 0 && size_t(length) <= sizeof packet && packet[0] == '/'
                             && !memchr(packet, 0, size_t(length));
        if (!is_path || documents.size() == most_documents)
            return dismiss(connection);
        documents.emplace_back(packet, size_t(length));
    }
}

void greet_visitor(int)
{
    const int connection = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK);
    if (connection < 0)
        return;
    if (!is_same_user(connection)) {
        close(connection);
        return;
    }
    visitors[connection] = {};
    host::watch(connection, read_documents);
}

// Without a socket the program runs all the same; later starts then say that it doesn't answer.
void listen_for_visitors()
{
    const sockaddr_un address = socket_address();
    unlink(address.sun_path);       // left by a copy that crashed
    listener = socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (listener < 0)
        return;
    if (bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 || listen(listener, 16) != 0) {
        close(listener);
        listener = -1;
        return;
    }
    host::watch(listener, greet_visitor);
}

bool hand_over(const std::vector<std::string>& documents)
{
    const int connection = socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0);
    if (connection < 0)
        return false;
    const timeval limit = {patience.count(), 0};
    setsockopt(connection, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
    setsockopt(connection, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    const sockaddr_un address = socket_address();
    bool good = connect(connection, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0
                && is_same_user(connection);
    for (size_t i = 0; good && i < documents.size(); ++i)
        good = send(connection, documents[i].data(), documents[i].size(), MSG_NOSIGNAL) >= 0;
    char answer = 0;
    good = good && send(connection, &end_of_list, 1, MSG_NOSIGNAL) == 1 && recv(connection, &answer, 1, 0) == 1
           && answer == accepted;
    close(connection);
    return good;
}

std::vector<std::string> absolute_paths(std::span<const std::string> documents)
{
    std::vector<std::string> paths;
    for (const std::string& document : documents) {
        std::error_code error;
        const std::string path = std::filesystem::absolute(document, error).string();
        if (!error && !path.empty() && path.size() <= PATH_MAX)
            paths.push_back(path);
    }
    return paths;
}

}  // namespace

Claim claim_program(std::span<const std::string> documents)
{
    base_name = name_for_display();
    folder = open_runtime_folder();
    if (folder >= 0)
        lock_file = openat(folder, (base_name + ".lock").c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600);
    if (lock_file < 0)
        return Claim::first;        // nowhere to meet: run alone
    const std::vector<std::string> paths = absolute_paths(documents);
    const auto end = std::chrono::steady_clock::now() + patience;
    // The first copy may just be starting, or ending: then this one takes over.
    while (flock(lock_file, LOCK_EX | LOCK_NB) != 0) {
        if (hand_over(paths))
            return Claim::handed_over;
        if (std::chrono::steady_clock::now() > end) {
            fputs("Canvora is running already but doesn't answer.\n", stderr);
            return Claim::failed;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    listen_for_visitors();
    return Claim::first;
}

void release_program()
{
    while (!visitors.empty())
        dismiss(visitors.begin()->first);
    if (listener >= 0) {
        host::unwatch(listener);
        close(listener);
        unlink(socket_address().sun_path);
    }
    // Last, so that whoever waits for the lock finds nothing left over.
    for (int* descriptor : {&lock_file, &folder}) {
        if (*descriptor >= 0)
            close(*descriptor);
        *descriptor = -1;
    }
    listener = -1;
}

}  // namespace canvora
