/* The DatabaseQuery class: a SELECT whose rows a list can show, and which other controls can run. "%1" in its text is
 * the parameter, which setString sets. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void databaseQueryDestructor(RuntimeObject* query);
QZ_EXPORT void databaseQueryRunQuery(RuntimeObject* query);
QZ_EXPORT void databaseQuerySetParameter(RuntimeObject* query, stringStorage* parameter); /* and runs it */
QZ_EXPORT int32_t databaseQueryGetCount(RuntimeObject* query);                   /* runs it when it never ran */
QZ_EXPORT RuntimeObject* databaseQueryGetRow(RuntimeObject* query, int32_t row); /* from 1; a DatabaseRecord or Nil */

/* Receivers of listDataReload, told after each run. */
QZ_EXPORT void databaseQueryAddLDNR(RuntimeObject* query, RuntimeObject* receiver);
QZ_EXPORT void databaseQueryRemoveLDNR(RuntimeObject* query, RuntimeObject* receiver);
