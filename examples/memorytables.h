/* A database engine that keeps its tables in memory, written on the engine contract alone. Everything about a row goes
 * through SQL; the tables are gone with the connection. */
#pragma once
#include "qzruntime/database/engine.h"

#ifdef __cplusplus
extern "C"
#endif
    RuntimeObject*
    NewMemoryDatabase(void); /* a Database */
