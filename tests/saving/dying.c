/* Preloaded into a program, this kills it before the n-th call that changes the disk, or lets that call fail. DYING_AT
 * or FAILING_AT has the number. With FOREIGN_DISK the disk is one of another system, on which every file has the same
 * owner and a name without quotation marks. */
#define _GNU_SOURCE
#include <dlfcn.h>
#include <errno.h>
#include <fcntl.h>
#include <signal.h>
#include <stdarg.h>
#include <stdlib.h>
#include <string.h>
#include <sys/types.h>
#include <unistd.h>

/* One count for all wrapped functions together. With FAILING_AT=3 two calls pass, the third fails
   with ENOSPC, and from the fourth on all pass again. If both variables are set, DYING_AT wins;
   without either, nothing is counted. */
static int Fails(void) {
  static int count;
  const char *dying = getenv("DYING_AT"), *failing = getenv("FAILING_AT"), *at = dying ? dying : failing;
  if (!at || ++count != atoi(at)) return 0;
  /* SIGKILL can't be caught: no handler, exit function or flushing of buffers runs, and the disk
     stays as the calls before left it. */
  if (dying) kill(getpid(), SIGKILL);
  errno = ENOSPC;
  return 1;
}

/* Sets errno only when it refuses, and only with FOREIGN_DISK. */
static int IsRefused(int isRefused, int error) {
  if (!isRefused || !getenv("FOREIGN_DISK")) return 0;
  errno = error;
  return 1;
}
static int IsBadName(const char* path) { return IsRefused(strchr(path, '"') != NULL, EINVAL); }

/* Defines a function under the name that the C library uses, so that the program's calls arrive
   here first; RTLD_NEXT then finds the real one, once. isRefused is an expression over the
   parameters, evaluated at each call. It comes before Fails, so refused calls don't count. */
#define CHANGING_UNLESS(isRefused, type, name, parameters, arguments) \
  type name parameters {                                              \
    static type(*real) parameters;                                    \
    if (!real) real = (type(*) parameters)dlsym(RTLD_NEXT, #name);    \
    if (isRefused || Fails()) return -1;                              \
    return real arguments;                                            \
  }
#define CHANGING(type, name, parameters, arguments) CHANGING_UNLESS(0, type, name, parameters, arguments)

/* Counts for any descriptor, so output to a pipe or terminal moves the number too. */
CHANGING(ssize_t, write, (int file, const void* bytes, size_t count), (file, bytes, count))
CHANGING(ssize_t, pwrite, (int file, const void* bytes, size_t count, off_t at), (file, bytes, count, at))
CHANGING(int, ftruncate, (int file, off_t length), (file, length))
CHANGING(int, posix_fallocate, (int file, off_t at, off_t length), (file, at, length))
CHANGING(int, fchmod, (int file, mode_t mode), (file, mode))
CHANGING_UNLESS(IsRefused(1, EPERM), int, fchown, (int file, uid_t user, gid_t group), (file, user, group))
CHANGING(int, fsetxattr, (int file, const char* name, const void* value, size_t size, int flags),
         (file, name, value, size, flags))
CHANGING(int, fsync, (int file), (file))
CHANGING(int, fdatasync, (int file), (file))
CHANGING(int, unlink, (const char* path), (path))
CHANGING_UNLESS(IsBadName(to), int, rename, (const char* from, const char* to), (from, to))
CHANGING(int, linkat, (int from, const char* name, int to, const char* newName, int flags),
         (from, name, to, newName, flags))

int open(const char* path, int flags, ...) {
  /* Written out because the macro can't pass on a variable list of arguments. */
  static int (*real)(const char*, int, ...);
  if (!real) real = (int (*)(const char*, int, ...))dlsym(RTLD_NEXT, "open");
  va_list rest;
  va_start(rest, flags);
  /* The caller gives a mode only when a file may be made; otherwise there is none to read. */
  mode_t mode = flags & (O_CREAT | O_TMPFILE) ? va_arg(rest, mode_t) : 0;
  va_end(rest);
  /* O_TMPFILE has several bits, one shared with O_DIRECTORY, so all must match. */
  if (IsRefused((flags & O_TMPFILE) == O_TMPFILE, EOPNOTSUPP) || (flags & O_CREAT && IsBadName(path))) return -1;
  /* Opening for reading changes nothing and isn't counted. */
  if ((flags & O_ACCMODE) != O_RDONLY && Fails()) return -1;
  return real(path, flags, mode);
}
