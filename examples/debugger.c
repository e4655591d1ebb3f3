/* A small debugger for the terminal. It knows the lines that a debugged application speaks, and nothing of the library.
 *
 *   debugger HOST TABLE SOURCE      listens at that address of this machine; the application is started by itself
 *
 * It reads its commands from standard input:
 *   stop N, clear N    when line N is reached      go, step, over, out     until the next stop
 *   print VARIABLE     also cart.Count             set VARIABLE NUMBER
 *   stack              the running functions       quit                    ends the application */
#include <arpa/inet.h>
#include <inttypes.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/socket.h>

enum { kPort = 13897, kLongest = 4096 };

struct Variable {
  char function[64], name[64], type[16]; /* no function: a global one */
  uint32_t place;
} variables[100];
static int variableCount;
static char source[100][kLongest];
static FILE *from, *to;
static uint32_t globals; /* where the application's global variables begin */
static uint32_t frame;   /* of the function that has stopped */
static char function[kLongest];

static void ReadTable(const char* path) {
  FILE* file = fopen(path, "r");
  for (char line[kLongest]; file && fgets(line, sizeof line, file);) {
    struct Variable* each = &variables[variableCount];
    if (sscanf(line, "global %63s %15s %" SCNx32, each->name, each->type, &each->place) == 3 ||
        (strcpy(each->type, "Integer"),
         sscanf(line, "local %63s %63s %" SCNx32, each->function, each->name, &each->place) == 3))
      ++variableCount;
  }
  if (file) fclose(file);
}

/* The listing at the top of a program in C. */
static void ReadSource(const char* path) {
  FILE* file = fopen(path, "r");
  for (char line[kLongest], *text; file && fgets(line, sizeof line, file);) {
    long number = strtol(line + strspn(line, " *"), &text, 10);
    if (number > 0 && number < 100 && strncmp(text, "  ", 2) == 0) strcpy(source[number], strtok(text + 2, "*\n"));
  }
  if (file) fclose(file);
}

/* ---- What both sides say ---- */

/* The next line, without its end. At the end of the application the debugger's work ends too. */
static const char* Hear(void) {
  static char line[kLongest];
  int length = 0, next;
  while ((next = getc(from)) != '\r') {
    if (next == EOF) {
      puts("The application has ended.");
      exit(0);
    }
    if (length < kLongest - 1) line[length++] = (char)next;
  }
  line[length] = 0;
  return line;
}

/* Says it, and answers what stands behind the echo of the argument. */
static const char* Ask(const char* command, const char* argument) {
  fprintf(to, "%s %s\r", command, argument);
  fflush(to);
  const char* answer = strchr(Hear(), ' ') + 1;
  return answer + (*argument ? strlen(argument) + 1 : 0);
}
static const char* AskAt(const char* command, uint32_t address) {
  char argument[9];
  snprintf(argument, sizeof argument, "%08" PRIX32, address);
  return Ask(command, argument);
}
static uint32_t Number(const char* digits) {
  uint32_t number = 0;
  sscanf(digits, "%8" SCNx32, &number);
  return number;
}
static void PrintText(const char* transferred) { /* encoding, colon, two digits for each byte */
  const char* digits = strchr(transferred, ':') + 1;
  for (unsigned byte; sscanf(digits, "%2x", &byte) == 1; digits += 2) putchar((int)byte);
}

/* ---- Commands ---- */

static void ReadStack(int isShown) {
  fputs("SC\r", to);
  fflush(to);
  frame = 0;
  for (const char* line; strncmp(line = Hear(), "SFR ", 4) == 0;) {
    uint32_t base = Number(line + 4);
    int isMain = strstr(line, ":6D61696E ") != NULL; /* where the application's own functions begin */
    if (!frame) {
      frame = base;
      char* end = function;
      const char* digits = strchr(line, ':') + 1;
      for (unsigned byte; *digits != ' ' && sscanf(digits, "%2x", &byte) == 1; digits += 2) *end++ = (char)byte;
      *end = 0;
    }
    if (isShown) {
      fputs("  ", stdout);
      char* space = strrchr(line, ' ');
      *space = 0;
      PrintText(line + 13);
      puts("");
    }
    if (isMain) isShown = 0;
  }
}

static void AwaitStop(void) {
  const char* line = Hear();
  if (strncmp(line, "BREAK ", 6) != 0) return (void)printf("%s\n", line);
  uint32_t number = Number(line + 6);
  printf("%2" PRIu32 "  %s\n", number, number < 100 ? source[number] : "");
  ReadStack(0);
}

static const struct Variable* Find(const char* name) {
  for (int i = 0; i < variableCount; ++i)
    if (strcmp(variables[i].name, name) == 0 &&
        (!*variables[i].function || strcmp(variables[i].function, function) == 0))
      return &variables[i];
  return NULL;
}
static uint32_t PlaceOf(const struct Variable* variable) {
  return *variable->function ? frame - variable->place : globals + variable->place;
}

static void Print(char* name) {
  char* property = strchr(name, '.');
  if (property) *property++ = 0;
  const struct Variable* variable = Find(name);
  if (!variable) return (void)printf("There is no %s here.\n", name);
  printf("%s%s%s = ", name, property ? "." : "", property ? property : "");
  uint32_t place = PlaceOf(variable);
  if (strcmp(variable->type, "Integer") == 0) {
    printf("%" PRId32 "\n", (int32_t)Number(AskAt("DW", place)));
  } else if (strcmp(variable->type, "String") == 0) {
    putchar('"');
    PrintText(AskAt("DS", place));
    puts("\"");
  } else if (strcmp(variable->type, "Array") == 0) {
    const char* answer = AskAt("DABB", Number(AskAt("DO", place)));
    uint32_t data = Number(answer), count = Number(answer + 9) + 1;
    for (uint32_t i = 0; i < count; ++i)
      printf("%s%" PRId32, i ? ", " : "", (int32_t)Number(AskAt("DW", data + 4 * i)));
    puts("");
  } else {
    const char* answer = AskAt("DO", place);
    uint32_t object = Number(answer);
    if (!object) return (void)puts("Nil");
    if (!property) return (void)printf("a %s\n", answer + 9);
    char question[200];
    snprintf(question, sizeof question, "%08" PRIX32 " %s.Get%%i4%% 00000000", object, property);
    printf("%" PRId32 "\n", (int32_t)Number(Ask("DPVI", question)));
  }
}

static void Set(const char* name, int32_t value) {
  const struct Variable* variable = Find(name);
  if (variable) fprintf(to, "SW %08" PRIX32 " %08" PRIX32 "\r", PlaceOf(variable), (uint32_t)value);
}

static void Go(const char* command) {
  fprintf(to, "%s\r", command);
  fflush(to);
  AwaitStop();
}

int main(int count, char** arguments) {
  if (count < 4) return 2;
  ReadTable(arguments[2]);
  ReadSource(arguments[3]);
  setvbuf(stdout, NULL, _IOLBF, 0);

  struct sockaddr_in address = {.sin_family = AF_INET, .sin_port = htons(kPort)};
  inet_pton(AF_INET, arguments[1], &address.sin_addr);
  int listener = socket(AF_INET, SOCK_STREAM, 0), yes = 1;
  setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  if (bind(listener, (struct sockaddr*)&address, sizeof address) != 0 || listen(listener, 1) != 0) {
    perror("debugger");
    return 1;
  }
  fputs("Waiting for the application.\n", stdout);
  int connection = accept(listener, NULL, NULL);
  from = fdopen(connection, "r");
  to = fdopen(connection, "w");

  AwaitStop(); /* its first line */
  fputs("TOC\r", to);
  fflush(to);
  globals = Number(strchr(Hear(), ' ') + 1);
  fprintf(to, "BRLA %08X\r", 100);

  char name[64];
  int32_t number;
  for (char line[kLongest]; fgets(line, sizeof line, stdin);) {
    printf("> %s", line);
    line[strcspn(line, "\n")] = 0;
    if (sscanf(line, "stop %" SCNd32, &number) == 1)
      fprintf(to, "BR %08" PRIX32 "\r", (uint32_t)number);
    else if (sscanf(line, "clear %" SCNd32, &number) == 1)
      fprintf(to, "BRC %08" PRIX32 "\r", (uint32_t)number);
    else if (sscanf(line, "print %63s", name) == 1)
      Print(name);
    else if (sscanf(line, "set %63s %" SCNd32, name, &number) == 2)
      Set(name, number);
    else if (strcmp(line, "stack") == 0)
      ReadStack(1);
    else if (strcmp(line, "go") == 0)
      Go("RUN");
    else if (strcmp(line, "step") == 0)
      Go("STEP");
    else if (strcmp(line, "over") == 0)
      Go("STEPOVER");
    else if (strcmp(line, "out") == 0)
      Go("STEPOUT");
    else if (strcmp(line, "quit") == 0)
      Go("QUIT");
    else
      puts("What?");
  }
  return 0;
}
