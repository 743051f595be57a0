#include "platform/host/single_instance.h"

#include "platform/host/host.h"

#include <algorithm>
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
#include <sys/un.h>
#include <unistd.h>

namespace canvora {
namespace {

// A hand-over is one packet for each document, its absolute path, followed by
// `end_of_list`. The first copy answers the end with `accepted`. A packet that begins with
// `token_mark` may come before.
constexpr char token_mark = '=', end_of_list = '.', accepted = '+';
constexpr size_t most_documents = 10000;
constexpr auto patience = std::chrono::seconds(20);

int folder = -1, lock_file = -1, listener = -1;

struct Visitor {                    // what was received so far
    std::vector<std::string> documents;
    std::string token;
};
std::map<int, Visitor> visitors;    // by socket

// For whoever starts the program again, perhaps on another screen or machine.
void say_where_it_runs()
{
    char text[256] = {}, host_name[65] = {};
    gethostname(host_name, sizeof host_name - 1);
    const char* wayland = getenv("WAYLAND_DISPLAY");
    const char* x11 = getenv("DISPLAY");
    const int length = snprintf(text, sizeof text, "process %d on %s, display%s%s%s%s", int(getpid()), host_name,
                                wayland ? " " : "", wayland ? wayland : "", x11 ? " " : "", x11 ? x11 : "");
    if (ftruncate(lock_file, 0) != 0 || pwrite(lock_file, text, std::min(size_t(length), sizeof text - 1), 0) < 0)
        perror("Canvora: its lock file can't be written");
}

std::string where_it_runs()
{
    char text[256] = {};
    return pread(lock_file, text, sizeof text - 1, 0) > 0 ? text : "just starting";
}

// Through the open folder, because a socket's address is too short for long paths.
sockaddr_un socket_address()
{
    sockaddr_un address = {};
    address.sun_family = AF_UNIX;
    snprintf(address.sun_path, sizeof address.sun_path, "/proc/self/fd/%d/.running.socket", folder);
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

// Whoever starts a program gives it a token, with which its window may come to the front. On Wayland
// no window does so without one. The library looks for it here.
constexpr const char* token_variable = "XDG_ACTIVATION_TOKEN";

std::string activation_token()
{
    for (const char* variable : {token_variable, "DESKTOP_STARTUP_ID"}) {   // the second is what older desktops set
        if (const char* token = getenv(variable); token && *token)
            return token;
    }
    return {};
}

void raise_with(const std::string& token)
{
    if (!token.empty())
        setenv(token_variable, token.c_str(), 1);
    host::raise();
    unsetenv(token_variable);       // it is good for one time
}

void read_documents(int connection)
{
    auto& [documents, token] = visitors[connection];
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
            raise_with(token);
            [[maybe_unused]] const ssize_t sent = send(connection, &accepted, 1, MSG_DONTWAIT | MSG_NOSIGNAL);
            return dismiss(connection);
        }
        const bool is_text = length > 0 && size_t(length) <= sizeof packet && !memchr(packet, 0, size_t(length));
        if (is_text && packet[0] == token_mark)
            token.assign(packet + 1, size_t(length) - 1);
        else if (is_text && packet[0] == '/' && documents.size() < most_documents)
            documents.emplace_back(packet, size_t(length));
        else
            return dismiss(connection);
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
    if (const std::string token = activation_token(); good && !token.empty()) {
        const std::string packet = token_mark + token;
        good = send(connection, packet.data(), packet.size(), MSG_NOSIGNAL) >= 0;
    }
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

Claim claim_program(const std::string& settings_folder, std::span<const std::string> documents)
{
    folder = open(settings_folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
    if (folder >= 0)
        lock_file = openat(folder, ".running.lock", O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600);
    if (lock_file < 0)
        return Claim::first;        // nothing can be stored there, so there is nothing to protect
    const std::vector<std::string> paths = absolute_paths(documents);
    const auto end = std::chrono::steady_clock::now() + patience;
    // The first copy may just be starting, or ending: then this one takes over. A file system
    // without locks gives another error, and can't tell of others.
    while (flock(lock_file, LOCK_EX | LOCK_NB) != 0 && (errno == EWOULDBLOCK || errno == EINTR)) {
        const bool good = hand_over(paths);
        const bool late = std::chrono::steady_clock::now() > end;
        if (good || late) {
            fprintf(stderr, "Canvora is running already%s: %s\n", good ? "" : " but doesn't answer", where_it_runs().c_str());
            return good ? Claim::handed_over : Claim::failed;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    say_where_it_runs();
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
