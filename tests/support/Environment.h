// Gives a variable of the environment another value, for as long as this lives.
#pragma once
#include <cstdlib>
#include <ctime>
#include <optional>
#include <string>

#include "platform/locale.h"

class Environment {
 public:
  Environment(const char* name, const char* value) : name_(name) {
    if (const char* before = getenv(name)) before_ = before;
    setenv(name, value, 1);
    Tell();
  }
  ~Environment() {
    before_ ? setenv(name_, before_->c_str(), 1) : unsetenv(name_);
    Tell();
  }
  Environment(const Environment&) = delete;
  Environment& operator=(const Environment&) = delete;

 private:
  static void Tell() {
    tzset();
    qz::ForgetUserNumberSeparators();
  }
  const char* name_;
  std::optional<std::string> before_;
};
