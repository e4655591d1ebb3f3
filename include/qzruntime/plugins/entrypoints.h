/* How compiled code finds the members of plug-ins: by names made of the texts in their records (see plugin.h), as they
 * stand there. Case doesn't matter.
 *
 *   Circle.Area() As Double                  a method, by its whole declaration
 *   Circle.Area() As Double.Set              its assigning form
 *   Circle.Radius.Get, Circle.Radius.Set     the accessors of a property that isn't a field
 *   Circle.Events.Resized                    the class's own handler of an event
 *   Circle.__init, Circle.__exit             constructor and destructor
 *   Hypotenuse(a As Double, b As Double) As Double      a global function */
#pragma once
#include "qzruntime/abi.h"

/* A name that no plug-in has is reported in an alert, and answers null; "_" answers null at once. */
QZ_EXPORT RuntimeFunction RuntimeLookupPluginEntrypoint(stringStorage* name);
QZ_EXPORT void RuntimeAddPluginEntrypoint(stringStorage* name, RuntimeFunction function); /* replaces one before */

/* Room for so many functions, not set yet; null for 0. */
QZ_EXPORT RuntimeFunction* RuntimeAllocatePluginEntrypointsTable(int32_t count);

/* The function behind a plug-in's member: "MWidget!Turn" is a method, W its assigning form, G and S a property's getter
 * and setter; without a class, "MTurn" is a global method. Null: there is none. */
QZ_EXPORT RuntimeFunction getPluginRoutineToc(const char* member);
