// An X server of the test's own, that shows its screen to nobody, on a number that is free. It is the process's DISPLAY
// as long as this lives, or until the last program on it has ended.
//
//   XServer server;
//   server.StartWindowManager("openbox");
//   server.Run("xdotool mousemove 100 100 click 1");
#pragma once
#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include <cstdlib>
#include <string>
#include <vector>

class XServer {
 public:
  explicit XServer(int bitsPerColor = 24, const std::string& options = "") {
    int ends[2];
    if (pipe(ends) != 0) abort();
    process_ = Start("exec Xvfb -displayfd 9 9>/proc/self/fd/" + std::to_string(ends[1]) + " -screen 0 1280x800x" +
                     std::to_string(bitsPerColor) + " -nolisten tcp -terminate " + options + " >/dev/null 2>&1");
    close(ends[1]);
    std::string number;
    for (char digit; read(ends[0], &digit, 1) == 1 && digit != '\n';) number += digit;
    close(ends[0]);
    EXPECT_FALSE(number.empty()) << "Xvfb doesn't start. The package xvfb has it.";
    setenv("DISPLAY", (":" + number).c_str(), 1);
  }
  ~XServer() {
    for (pid_t other : others_) End(other);
    End(process_);
    unsetenv("DISPLAY");
  }
  XServer(const XServer&) = delete;
  XServer& operator=(const XServer&) = delete;

  void Run(const std::string& command) { EXPECT_EQ(system(command.c_str()), 0) << command; }
  void RunBeside(const std::string& command) { others_.push_back(Start("exec " + command)); }  // until the server ends
  void KillLast() { kill(others_.back(), SIGKILL), End(others_.back()), others_.pop_back(); }  // of those beside
  void HoldLast(bool holds) { kill(others_.back(), holds ? SIGSTOP : SIGCONT); }               // as if it were busy
  void Kill() { End(process_), process_ = 0; }

  void StartWindowManager(const std::string& name) {  // until the server ends
    const char* options = name == "openbox" ? " --sm-disable" : " --sm-disable --compositor=none";
    RunBeside("env GSETTINGS_BACKEND=memory NO_AT_BRIDGE=1 " + name + options + " >/dev/null 2>&1");
    // It works once it has taken charge of a window.
    xcb_connection_t* server = xcb_connect(nullptr, nullptr);
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
    const xcb_window_t window = xcb_generate_id(server);
    xcb_create_window(server, 0, window, root, 0, 0, 9, 9, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, 0, 0, nullptr);
    xcb_map_window(server, window);
    bool works = false;
    for (int i = 0; i < 1000 && !works; ++i, usleep(20'000)) works = HasProperty(server, window, "WM_STATE");
    xcb_destroy_window(server, window);
    xcb_disconnect(server);
    EXPECT_TRUE(works) << name << " doesn't start. The package of that name has it.";
  }

  // As a taskbar does it, for the active window: "_NET_WM_STATE_MAXIMIZED_VERT".
  void AddState(const std::string& state) {
    xcb_connection_t* server = xcb_connect(nullptr, nullptr);
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
    auto* active = xcb_get_property_reply(
        server, xcb_get_property(server, 0, root, Named(server, "_NET_ACTIVE_WINDOW"), XCB_ATOM_ANY, 0, 1), nullptr);
    xcb_client_message_event_t wish{};
    wish.response_type = XCB_CLIENT_MESSAGE;
    wish.format = 32;
    wish.window = *static_cast<xcb_window_t*>(xcb_get_property_value(active));
    wish.type = Named(server, "_NET_WM_STATE");
    wish.data.data32[0] = 1;
    wish.data.data32[1] = Named(server, state);
    wish.data.data32[3] = 2;  // from a taskbar
    constexpr uint32_t kToManager = XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT;
    xcb_send_event(server, 0, root, kToManager, reinterpret_cast<const char*>(&wish));
    free(active);
    free(xcb_get_input_focus_reply(server, xcb_get_input_focus(server), nullptr));  // the server has it
    xcb_disconnect(server);
  }

 private:
  static xcb_atom_t Named(xcb_connection_t* server, const std::string& name) {
    const auto size = static_cast<uint16_t>(name.size());
    auto* reply = xcb_intern_atom_reply(server, xcb_intern_atom(server, 0, size, name.c_str()), nullptr);
    const xcb_atom_t atom = reply ? reply->atom : 0;
    free(reply);
    return atom;
  }
  static pid_t Start(const std::string& command) {
    const char* arguments[] = {"sh", "-c", command.c_str(), nullptr};
    pid_t process = 0;
    EXPECT_EQ(posix_spawn(&process, "/bin/sh", nullptr, nullptr, const_cast<char**>(arguments), environ), 0);
    return process;
  }
  static bool HasProperty(xcb_connection_t* server, xcb_window_t window, const std::string& name) {
    auto* value = xcb_get_property_reply(
        server, xcb_get_property(server, 0, window, Named(server, name), XCB_ATOM_ANY, 0, 1), nullptr);
    const bool has = value && value->type;
    free(value);
    return has;
  }
  static void End(pid_t process) {
    if (process <= 0) return;
    kill(process, SIGTERM);
    for (int i = 0; i < 5000; ++i, usleep(1000))
      if (waitpid(process, nullptr, WNOHANG) != 0) return;
    kill(process, SIGKILL);  // window managers now and then miss the other one
    waitpid(process, nullptr, 0);
  }

  pid_t process_ = 0;
  std::vector<pid_t> others_;
};
