// Pictures as text, for tests: a letter for each point, a row for each line.
#pragma once
#include <string>

#include "platform/drawing/Port.h"

// '.' white, '#' black, 'r' 'g' 'b' the pure colours, '?' any other.
inline std::string Drawn(qz::GrafPtr port, const Rect& part) {
  std::string text;
  for (int v = part.top; v < part.bottom; ++v, text += '\n') {
    for (int h = part.left; h < part.right; ++h) {
      switch (*port->Direct().At(h, v) & 0xFFFFFF) {
        case 0xFFFFFF:
          text += '.';
          break;
        case 0:
          text += '#';
          break;
        case 0xFF0000:
          text += 'r';
          break;
        case 0xFF00:
          text += 'g';
          break;
        case 0xFF:
          text += 'b';
          break;
        default:
          text += '?';
      }
    }
  }
  return text;
}
inline std::string Drawn(qz::GrafPtr port) { return Drawn(port, port->Bounds()); }
