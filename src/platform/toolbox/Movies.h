// Movies: moving pictures with their sound, out of files and from the network, played by GStreamer.
//
//   if (MovieRef movie = OpenMovieFile("/folder/clip.webm")) {
//     movie->SetRate(1);
//     ...                                           the main thread wakes whenever something has happened
//     movie->Idle();
//     if (movie->Changes() != drawn) movie->Draw(movie->Box());
//   }
//
// Other threads read, decode and play the sound. Nothing here waits for them, except OpenMovieFile.
#pragma once
#include <unistd.h>

#include <cstdint>
#include <memory>
#include <string>

#include "platform/Handles.h"
#include "platform/toolbox/Rect.h"

namespace qz {
bool CanPlayMovies();  // whether GStreamer is installed

class Movie : public std::enable_shared_from_this<Movie> {
 public:
  virtual ~Movie() {
    if (ownsFile_) unlink(path_.c_str());
  }

  // ---- The picture ----

  virtual Rect NaturalBox() const { return {}; }  // upright; empty while it isn't known, and for sound alone
  Rect Box() const { return isPlaced_ ? box_ : NaturalBox(); }
  void SetBox(const Rect& box) { box_ = box, isPlaced_ = true; }  // it is stretched to that
  virtual uint32_t Changes() const { return 0; }                  // another number when the picture is another one
  virtual void Draw(const Rect& /*bounds*/) const {}              // into the current port, once there is one

  // ---- Time, in seconds ----

  virtual double Duration() const { return 0; }  // 0: it isn't known
  virtual double Time() const { return 0; }
  virtual void SetTime(double /*time*/) {}
  virtual void Step(int /*pictures*/) {}
  virtual double Rate() const { return 0; }
  virtual void SetRate(double /*rate*/) {}  // 0: it rests; 1: as it was recorded. At the end it begins anew

  virtual void SetLooping(bool /*loops*/) {}
  virtual void SetPalindrome(bool /*turns*/) {}  // it loops, too, and turns at both ends where the file allows it
  virtual void SetMuted(bool /*muted*/) {}
  virtual bool IsMuted() const { return false; }

  virtual void Idle() {}  // does what is due, such as beginning anew. A movie that has ended has the rate 0 then

  const std::string& Path() const { return path_; }                           // of its file; empty: it has none
  void OwnFile() { ownsFile_ = true; }                                        // which goes with it
  int32_t Number() { return handle_.Number(); }                               // where the language has only an Integer
  static Movie* Find(int32_t number) { return Handle<Movie>::Find(number); }  // or null

 protected:
  std::string path_;

 private:
  Rect box_{};
  bool isPlaced_ = false, ownsFile_ = false;
  Handle<Movie> handle_{this};
};
using MovieRef = std::shared_ptr<Movie>;

// Read until its size is known. Null: it holds no movie.
MovieRef OpenMovieFile(const std::string& path);
// Isn't waited for. Null: nobody knows such addresses.
MovieRef OpenMovieURL(const std::string& url);
}  // namespace qz
