// How a frame is shown. A desktop keeps all of these apart, and each holds while another one hides it: what leaves the
// full screen may be maximised still.
#pragma once

namespace qz {
struct Extent {
  bool maximised = false, fullScreen = false;
  bool IsNormal() const { return !maximised && !fullScreen; }
  bool operator==(const Extent&) const = default;
};

struct FrameState {
  bool shown = false, minimised = false;
  Extent extent{};
};
}  // namespace qz
