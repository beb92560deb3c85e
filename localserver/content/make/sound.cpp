// Renders the game's music and sound effects as WAV files. sound.py builds and runs this program,
// and then compresses the files.

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <numbers>
#include <random>
#include <sstream>
#include <string>
#include <vector>

namespace {

constexpr double rate = 44100;
constexpr double tau = 2 * std::numbers::pi;

using Wave = std::vector<double>;

// All sounds share this generator, so add new sounds at the end. Otherwise the existing ones
// change.
std::mt19937 dice(7);
double noise() { return std::uniform_real_distribution<>(-1, 1)(dice); }

double pitch(int key) { return 440 * std::exp2((key - 69) / 12.0); }

// Returns the MIDI number of a note, such as 73 for "c#5". Flats are written with b, as in "bb4".
int keyOf(const std::string& name) {
  static const int steps[] = {9, 11, 0, 2, 4, 5, 7};
  int key = steps[name[0] - 'a'];
  if (name[1] == '#') ++key;
  if (name[1] == 'b') --key;
  return key + 12 * (name.back() - '0' + 1);
}

// -- filters and shapes ---------------------------------------------------------------------------

// A two-pole filter whose frequency can change with every sample.
struct Filter {
  double low = 0, band = 0;
  double operator()(double in, double frequency, double resonance, char kind = 'l') {
    const double f = 2 * std::sin(std::numbers::pi * std::min(frequency, rate / 7) / rate);
    const double q = 1 / resonance;
    low += f * band;
    const double high = in - low - q * band;
    band += f * high;
    return kind == 'l' ? low : kind == 'h' ? high : band;
  }
};

// A sawtooth wave with rounded corners, which prevent aliasing.
struct Saw {
  double phase = (noise() + 1) / 2;
  double operator()(double frequency) {
    const double step = frequency / rate;
    phase += step;
    phase -= std::floor(phase);
    double corner = 0;
    if (phase < step) {
      const double x = phase / step;
      corner = x + x - x * x - 1;
    } else if (phase > 1 - step) {
      const double x = (phase - 1) / step;
      corner = x * x + x + x + 1;
    }
    return 2 * phase - 1 - corner;
  }
};

double triangle(double phase) { return 4 * std::fabs(phase - std::floor(phase + 0.5)) - 1; }

// An envelope that rises for `attack` seconds, and falls for `release` seconds after the end.
double held(double t, double length, double attack, double release) {
  const double up = std::min(1.0, t / attack);
  const double down = t < length ? 1 : std::max(0.0, 1 - (t - length) / release);
  return up * down * down;
}

Wave tone(double seconds, const std::function<double(double)>& at) {
  Wave wave(std::size_t(seconds * rate));
  for (std::size_t i = 0; i < wave.size(); ++i) wave[i] = at(i / rate);
  return wave;
}

// -- instruments ----------------------------------------------------------------------------------

// Returns the sound of a note. The length is in seconds.
using Instrument = std::function<Wave(double frequency, double length)>;

// A string that is plucked once. It rings longer if `damping` is close to 1.
Instrument plucked(double damping, double brightness, double seconds) {
  return [=](double frequency, double) {
    // Averaging two neighbouring samples adds a delay of half a sample. An all-pass filter adds the
    // remaining fraction.
    const double period = rate / frequency - 0.5;
    const std::size_t size = std::size_t(period);
    const double delay = period - double(size), turn = (1 - delay) / (1 + delay);
    Wave line(size);
    double soft = 0, mean = 0;
    for (double& x : line) mean += (x = soft += brightness * (noise() - soft)) / double(size);
    for (double& x : line) x -= mean;
    const double keep = std::pow(damping, 220 / frequency);
    double last = 0, in = 0, out = 0;
    std::size_t at = 0;
    return tone(seconds, [&](double t) {
      const double x = line[at], average = keep * 0.5 * (x + last);
      last = x;
      out = turn * (average - out) + in;
      in = average;
      line[at] = out;
      at = (at + 1) % size;
      return x * 1.6 * std::min(1.0, (seconds - t) * 8);
    });
  };
}

Wave flute(double frequency, double length) {
  Filter air;
  double phase = 0;
  return tone(length + 0.16, [&](double t) {
    const double shake =
        1 + 0.005 * std::min(1.0, std::max(0.0, t - 0.18) * 4) * std::sin(tau * 5.2 * t);
    phase += frequency * shake / rate;
    const double body = std::sin(tau * phase) + 0.32 * std::sin(2 * tau * phase) +
                        0.14 * std::sin(3 * tau * phase) + 0.05 * std::sin(4 * tau * phase);
    const double breath = air(noise(), frequency * 2, 3, 'b') * (0.05 + 0.25 * std::exp(-t * 28));
    return 0.55 * (body + breath) * held(t, length, 0.05, 0.16);
  });
}

// Several slightly detuned sawtooth waves, with a filter that opens and closes.
Instrument bowed(double attack, double release, double open, double spread, double bite = 0) {
  return [=](double frequency, double length) {
    Filter filter;
    Saw saws[5];
    return tone(length + release, [&](double t) {
      const double shake = 1 + 0.003 * std::min(1.0, t * 2) * std::sin(tau * 5.5 * t);
      double sum = 0;
      for (int i = 0; i < 5; ++i) sum += saws[i](frequency * shake * (1 + spread * (i - 2)));
      const double cut = frequency * (open + bite * std::exp(-t * 7)) + 200;
      return 0.3 * filter(sum, cut, 0.8) * held(t, length, attack, release);
    });
  };
}

Instrument chime(std::vector<std::pair<double, double>> partials, double decay) {
  return [=](double frequency, double) {
    return tone(decay * 2.2, [&](double t) {
      double sum = 0;
      for (const auto& [ratio, part] : partials)
        sum += part * std::sin(tau * frequency * ratio * t) *
               std::exp(-t * 3 * std::sqrt(ratio) / decay);
      return 0.5 * sum * std::min(1.0, t * 900);
    });
  };
}

Wave bass(double frequency, double length) {
  Filter filter;
  Saw edge;
  return tone(length + 0.08, [&](double t) {
    const double body =
        triangle(frequency * t) + 0.5 * std::sin(tau * frequency * t) + 0.25 * edge(frequency);
    return 0.75 * filter(body, 260 + 900 * std::exp(-t * 9), 0.9) * held(t, length, 0.006, 0.08) *
           (0.55 + 0.45 * std::exp(-t * 3));
  });
}

Wave choir(double frequency, double length) {
  Filter a, b, c;
  Saw saws[4];
  return tone(length + 0.5, [&](double t) {
    double sum = 0;
    for (int i = 0; i < 4; ++i)
      sum += saws[i](frequency *
                     (1 + 0.004 * (i - 1.5) + 0.003 * std::sin(tau * (4.6 + 0.3 * i) * t)));
    const double voice =
        a(sum, 620, 5, 'b') + 0.6 * b(sum, 1080, 7, 'b') + 0.25 * c(sum, 2500, 8, 'b');
    return 0.32 * voice * held(t, length, 0.22, 0.5);
  });
}

Wave drum(double from, double to, double decay, double click) {
  double phase = 0;
  Filter filter;
  return tone(decay * 3, [&](double t) {
    phase += (to + (from - to) * std::exp(-t * 28)) / rate;
    return std::sin(tau * phase) * std::exp(-t / decay * 2.2) +
           click * filter(noise(), 2400, 1) * std::exp(-t * 90);
  });
}

Wave hiss(double frequency, double decay, char kind = 'h') {
  Filter filter;
  return tone(decay * 3, [&](double t) {
    return 0.6 * filter(noise(), frequency, 1, kind) * std::exp(-t / decay * 2.4);
  });
}

Wave snare() {
  Wave skin = drum(260, 180, 0.09, 0.3);
  const Wave wires = hiss(1900, 0.16);
  skin.resize(std::max(skin.size(), wires.size()));
  for (std::size_t i = 0; i < wires.size(); ++i) skin[i] = 0.6 * skin[i] + 0.8 * wires[i];
  return skin;
}

const Instrument harp = plucked(0.994, 0.5, 2.4), pizzicato = plucked(0.965, 0.6, 0.7);
const Instrument strings = bowed(0.09, 0.3, 4, 0.0035), pad = bowed(0.7, 0.9, 2.2, 0.005);
const Instrument short_strings = bowed(0.012, 0.07, 4.5, 0.003, 5),
                 brass = bowed(0.03, 0.14, 2.6, 0.002, 4.5);
const Instrument bell = chime({{1, 1}, {2.76, 0.45}, {5.4, 0.22}, {8.9, 0.08}}, 1.3);
const Instrument glass = chime({{1, 1}, {2, 0.3}, {3.01, 0.18}, {4.2, 0.1}}, 0.8);
const Instrument marimba = chime({{1, 1}, {3.98, 0.3}, {9.9, 0.1}}, 0.34);

// -- mixing ---------------------------------------------------------------------------------------

struct Stereo {
  Wave left, right;
  explicit Stereo(double seconds) : left(std::size_t(seconds * rate)), right(left.size()) {}
};

// A Schroeder reverb. The comb filters produce the echo, and the all-pass filters blur it.
Wave room(const Wave& in, double size, int shift) {
  static const int combs[] = {1116, 1188, 1277, 1356, 1422, 1491}, passes[] = {556, 441, 341};
  Wave out(in.size());
  for (int length : combs) {
    Wave line(std::size_t(length + shift));
    std::size_t at = 0;
    double soft = 0;
    for (std::size_t i = 0; i < in.size(); ++i, at = (at + 1) % line.size()) {
      const double echo = line[at];
      soft = echo * 0.75 + soft * 0.25;
      line[at] = in[i] + soft * size;
      out[i] += echo / 6;
    }
  }
  for (int length : passes) {
    Wave line(std::size_t(length + shift));
    std::size_t at = 0;
    for (double& x : out) {
      const double echo = line[at];
      line[at] = x + echo * 0.5;
      x = echo - x * 0.5;
      at = (at + 1) % line.size();
    }
  }
  return out;
}

// Places sounds on a timeline. In a loop, sounds that last beyond the end continue at the start.
class Mix {
 public:
  Mix(double seconds, bool loop) : dry_(seconds), wet_(seconds), loop_(loop) {}

  void add(const Wave& wave, double start, double volume, double pan = 0, double echo = 0.2) {
    const double left = volume * std::sqrt(0.5 - pan / 2),
                 right = volume * std::sqrt(0.5 + pan / 2);
    const std::size_t from = std::size_t(std::max(0.0, start) * rate), size = dry_.left.size();
    for (std::size_t i = 0; i < wave.size(); ++i) {
      std::size_t at = from + i;
      if (at >= size) {
        if (!loop_) break;
        at %= size;
      }
      dry_.left[at] += left * wave[i];
      dry_.right[at] += right * wave[i];
      wet_.left[at] += echo * left * wave[i];
      wet_.right[at] += echo * right * wave[i];
    }
  }

  // Returns the mix at this average loudness, with softly clipped peaks.
  Stereo finish(double loudness, double size = 0.82) {
    const auto hall = [&](Wave in, int shift) {
      const std::size_t length = in.size();
      if (!loop_) return room(in, size, shift);
      // Play the loop twice, so that the echo from its end is heard at its start.
      in.insert(in.end(), in.begin(), in.begin() + std::ptrdiff_t(length));
      const Wave out = room(in, size, shift);
      return Wave(out.begin() + std::ptrdiff_t(length), out.end());
    };
    Stereo out = dry_;
    const Wave left = hall(wet_.left, 0), right = hall(wet_.right, 23);
    for (std::size_t i = 0; i < left.size(); ++i) {
      out.left[i] += left[i];
      out.right[i] += right[i];
    }
    // Measure only the louder half of the mix, so that silence doesn't count.
    std::vector<double> powers;
    const std::size_t step = std::size_t(rate / 20);
    for (std::size_t i = 0; i + step <= out.left.size(); i += step) {
      double sum = 0;
      for (std::size_t k = i; k < i + step; ++k)
        sum += out.left[k] * out.left[k] + out.right[k] * out.right[k];
      powers.push_back(sum / double(2 * step));
    }
    std::sort(powers.begin(), powers.end(), std::greater<>());
    powers.resize(std::max<std::size_t>(1, powers.size() / 2));
    double mean = 0;
    for (double power : powers) mean += power / double(powers.size());
    const double gain = loudness / std::sqrt(mean + 1e-12);
    const auto round = [&](double x) {
      x *= gain;
      const double size = std::fabs(x), knee = 0.55, top = 0.86;
      return size < knee
                 ? x
                 : std::copysign(knee + (top - knee) * std::tanh((size - knee) / (top - knee)), x);
    };
    for (double& x : out.left) x = round(x);
    for (double& x : out.right) x = round(x);
    return out;
  }

 private:
  Stereo dry_, wet_;
  bool loop_;
};

void write(const std::string& path, const Stereo& sound, bool mono) {
  const std::uint32_t frames = std::uint32_t(sound.left.size()), channels = mono ? 1 : 2;
  const std::uint32_t bytes = frames * channels * 2;
  std::ofstream file(path, std::ios::binary);
  const auto put = [&](std::uint32_t value, int size) {
    for (int i = 0; i < size; ++i) file.put(char(value >> 8 * i));
  };
  file << "RIFF";
  put(36 + bytes, 4);
  file << "WAVEfmt ";
  put(16, 4), put(1, 2), put(channels, 2), put(std::uint32_t(rate), 4);
  put(std::uint32_t(rate) * channels * 2, 4), put(channels * 2, 2), put(16, 2);
  file << "data";
  put(bytes, 4);
  for (std::size_t i = 0; i < frames; ++i) {
    const double l = sound.left[i], r = sound.right[i];
    const auto sample = [](double x) {
      return std::uint32_t(std::int16_t(std::lround(x * 32767)));
    };
    if (mono) {
      put(sample((l + r) / 2), 2);
    } else {
      put(sample(l), 2);
      put(sample(r), 2);
    }
  }
}

// -- music ----------------------------------------------------------------------------------------

class Score {
 public:
  Score(double tempo, int bars) : beat_(60 / tempo), mix_(bars * 4 * beat_, true) {}

  // Plays notes with their lengths in beats, such as "g5:1.5 a5 -:2 c4+e4+g4". A note without a
  // length is as long as the one before.
  void play(const Instrument& instrument, const std::string& notes, double volume, double bar = 0,
            double pan = 0, double echo = 0.25, int shift = 0, double legato = 0.95) {
    std::istringstream words(notes);
    double at = bar * 4, length = 1;
    for (std::string word; words >> word;) {
      if (const auto colon = word.find(':'); colon != word.npos) {
        length = std::atof(word.c_str() + colon + 1);
        word.resize(colon);
      }
      std::istringstream chord(word);
      for (std::string note; word != "-" && std::getline(chord, note, '+');) {
        // Vary the time and volume a little, as a human player would.
        const double late = 0.006 * (1 + noise()), force = volume * (1 + 0.08 * noise());
        mix_.add(instrument(pitch(keyOf(note) + shift), length * beat_ * legato), at * beat_ + late,
                 force, pan, echo);
      }
      at += length;
    }
  }

  // Each character of the pattern is a step of the bar: x is loud, o is soft, and anything else is
  // silent.
  void beat(const std::function<Wave()>& hit, const std::string& pattern, double volume, int from,
            int to, double pan = 0, double echo = 0.12) {
    for (int bar = from; bar < to; ++bar) {
      for (std::size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] != 'x' && pattern[i] != 'o') continue;
        const double force = (pattern[i] == 'x' ? 1 : 0.5) * volume * (1 + 0.1 * noise());
        mix_.add(hit(), (bar * 4 + double(i) * 4 / double(pattern.size())) * beat_, force, pan,
                 echo);
      }
    }
  }

  Stereo finish(double loudness, double size) { return mix_.finish(loudness, size); }

 private:
  double beat_;
  Mix mix_;
};

std::vector<std::string> split(const std::string& text) {
  std::istringstream words(text);
  std::vector<std::string> all;
  for (std::string word; words >> word;) all.push_back(word);
  return all;
}

// Returns the notes of a chord such as "d3+f#3+a3" one by one, in an order such as "0121".
std::string broken(const std::string& chord, const std::string& order, const std::string& length) {
  std::vector<std::string> notes;
  std::istringstream parts(chord);
  for (std::string note; std::getline(parts, note, '+');) notes.push_back(note);
  std::string all;
  for (char c : order) {
    std::string note = notes[std::size_t(c - '0') % notes.size()];
    note.back() = char(note.back() + (c - '0') / int(notes.size()));
    all += note + ":" + length + " ";
  }
  return all;
}

Stereo menu() {
  Score s(80, 16);
  const auto chords = split(
      "d3+f#3+a3 c#3+e3+a3 b2+d3+f#3 g2+b2+d3 f#2+a2+d3 g2+b2+d3 e2+g2+b2 a2+c#3+e3 "
      "d3+f#3+a3 c#3+e3+a3 b2+d3+f#3 f#2+a2+c#3 g2+b2+d3 f#2+a2+d3 e2+g2+b2 d2+f#2+a2");
  for (std::size_t i = 0; i < chords.size(); ++i) {
    const double bar = double(i);
    s.play(harp, broken(chords[i], i % 2 ? "02354532" : "01354312", "0.5"), 0.34, bar, -0.3, 0.35);
    s.play(pad, chords[i] + ":4", 0.13, bar, 0.15, 0.45, 12, 1);
    s.play(bass,
           chords[i].substr(0, chords[i].find('+')) + ":2.9 " +
               chords[i].substr(0, chords[i].find('+')) + ":1.1",
           0.24, bar, 0, 0.05);
  }
  s.play(
      flute,
      "f#5:1.5 e5:.5 d5:1 a4  e5:1.5 d5:.5 c#5:1 a4  d5:1 e5:.5 f#5 b5:1 a5  g5:1.5 f#5:.5 d5:2 "
      "f#5:1.5 e5:.5 d5:1 f#5  b5:1.5 a5:.5 g5:1 b5  a5:1 g5:.5 f#5 e5:1 g5  a5:2 e5:1 c#5 "
      "f#5:1.5 e5:.5 d5:1 a5  a5:1.5 f#5:.5 e5:1 c#5  d5:1 c#5:.5 d5 f#5:1 b5  a5:1.5 f#5:.5 c#5:2 "
      "b4:1 d5 g5 b5  a5:1.5 f#5:.5 d5:2  e5:1 g5:.5 f#5 e5:1 c#5  d5:3 -:1",
      0.3, 0, 0.1, 0.5);
  s.play(
      bell,
      "-:2 a6:.5 f#6 d6:1 -:12 -:2 e6:.5 a6 c#7:1 -:12 -:2 f#6:.5 c#6 a5:1 -:12 -:2 d6:.5 f#6 a6:1",
      0.1, 3, 0.4, 0.6);
  s.play(strings, "f#4:4 e4 d4 c#4 d4 f#4 g4 a4:2 f#4", 0.15, 8, -0.2, 0.4);
  return s.finish(0.125, 0.86);
}

Stereo theme() {
  Score s(112, 24);
  const std::string a = "g2+b2+d3 c3+e3+g3 b2+d3+g3 d3+f#3+a3 e2+g2+b2 c3+e3+g3 a2+c3+e3 g2+b2+d3 ";
  const std::string b =
      "e2+g2+b2 d3+f#3+a3 c3+e3+g3 g2+b2+d3 a2+c3+e3 e2+g2+b2 c3+e3+g3 d3+f#3+c4 ";
  const auto chords = split(a + b + a);
  for (std::size_t i = 0; i < chords.size(); ++i) {
    const double bar = double(i);
    const std::string root = chords[i].substr(0, chords[i].find('+')), chord = chords[i];
    const std::string fifth = chord.substr(chord.rfind('+') + 1);
    if (i % 8 == 6 && i / 8 != 1) {  // the cadence
      s.play(bass, "a2:1.8 -:.2 d3:1.8 -:.2", 0.28, bar, 0, 0.04);
      s.play(pizzicato, "-:.5 a3+c4+e4 -:.5 a3+c4+e4 -:.5 d4+f#4+a4 -:.5 d4+f#4+a4", 0.24, bar,
             -0.35, 0.2);
    } else {
      s.play(bass, root + ":1.4 " + root + ":.5 " + fifth + ":1.4 " + root + ":.7", 0.28, bar, 0,
             0.04);
      s.play(pizzicato,
             "-:.5 " + chord + ":.5 -:.5 " + chord + " -:.5 " + chord + " -:.25 " + chord +
                 ":.25 " + chord + ":.5",
             0.24, bar, -0.35, 0.2, 12);
    }
    s.play(marimba, broken(chord, i % 2 ? "34534354" : "35435345", "0.5"), 0.3, bar, 0.35, 0.2, 12);
    s.play(i / 8 == 1 ? strings : pad, chord + ":4", i / 8 == 1 ? 0.1 : 0.09, bar, 0.1, 0.35, 12,
           1);
  }
  const std::string tune =
      "d5:.5 g5 b5:1 a5:.5 g5 d5:1  e5:.5 g5 c6:1 b5:.5 a5 g5:1  b5:.5 a5 g5 a5 b5:1 d6  a5:2.5 "
      "f#5:.5 a5:1 "
      "g5:.5 b5 e6:1 d6:.5 b5 g5:1  e5:.5 g5 c6:1 b5:.5 a5 g5:1  a5:.5 b5 c6 a5 f#5 g5 a5 f#5  "
      "g5:3 -:1 ";
  const std::string middle =
      "e5:1 g5:.5 b5 a5:1 g5  f#5:1 a5:.5 d6 a5:2  e5:1 g5:.5 c6 b5:1 g5  d5:1 g5:.5 b5 d6:2 "
      "c6:1 b5:.5 a5 e5:1 a5  b5:1 a5:.5 g5 e5:2  c6:.5 b5 a5 g5 a5:1 e5  d5:.5 e5 f#5 a5 c6:1 a5";
  s.play(flute, tune, 0.32, 0, 0.1, 0.3);
  s.play(strings, middle, 0.2, 8, -0.1, 0.35);
  s.play(flute, middle, 0.2, 8, 0.2, 0.3);
  s.play(flute, tune, 0.32, 16, 0.1, 0.3);
  s.play(glass, tune, 0.24, 16, 0.45, 0.4, 12);
  s.play(strings, "b4:2 a4:1 g4 g4:2 e4 d5:2 b4 f#4:2 a4 e4:2 g4 g4:2 e4 c5:2 a4 b4:3 -:1", 0.16,
         16, -0.35, 0.35);
  const auto kick = [] { return drum(150, 52, 0.16, 0.15); };
  const auto brush = [] { return hiss(2600, 0.09); };
  const auto shaker = [] { return hiss(6500, 0.035); };
  s.beat(kick, "x.......x..o....", 0.4, 0, 24);
  s.beat(shaker, "o.x.o.x.o.x.o.xo", 0.11, 0, 24, 0.4);
  s.beat(brush, "....x.......x...", 0.16, 4, 16, -0.1);
  s.beat(snare, "....x.......x..o", 0.3, 16, 24, -0.1);
  return s.finish(0.135, 0.78);
}

Stereo boss() {
  Score s(144, 32);
  const std::string a =
      "d3+f3+a3 d3+f3+a3 bb2+d3+f3 c3+e3+g3 d3+f3+a3 g2+bb2+d3 bb2+d3+f3 a2+c#3+e3 ";
  const std::string b =
      "f2+a2+c3 c3+e3+g3 g2+bb2+d3 d3+f3+a3 bb2+d3+f3 f2+a2+c3 g2+bb2+d3 a2+c#3+e3 ";
  const std::string c =
      "d3+f3+a3 d3+f3+a3 bb2+d3+f3 c3+e3+g3 d3+f3+a3 g2+bb2+d3 eb3+g3+bb3 a2+c#3+e3 ";
  const auto chords = split("d3+f3+a3 d3+f3+a3 bb2+d3+f3 a2+c#3+e3 " + a + b + c +
                            "d3+f3+a3 bb2+d3+f3 g2+bb2+d3 a2+c#3+e3");
  for (std::size_t i = 0; i < chords.size(); ++i) {
    const double bar = double(i);
    const std::string root = chords[i].substr(0, chords[i].find('+'));
    s.play(short_strings, broken(chords[i], i % 2 ? "00200120" : "00100210", "0.5"), 0.26, bar,
           -0.25, 0.2, 0, 0.6);
    s.play(short_strings, broken(chords[i], "0020010200200121", "0.25"), 0.26, bar, 0.35, 0.2, 12,
           0.6);
    s.play(bass,
           root + ":.5 " + root + ":.5 -:.5 " + root + ":.5 " + root + ":.5 -:.5 " + root + ":.5 " +
               root + ":.5",
           0.27, bar, 0, 0.05, -12 * (root.back() > '2'));
    if (i >= 12) s.play(choir, chords[i] + ":4", 0.075, bar, 0, 0.5, 12, 1);
  }
  const std::string fight =
      "d4:1.5 e4:.5 f4:1 a4  d5:2 c5:1 a4  bb4:1.5 a4:.5 g4:1 f4  e4:1 g4 c5:2 "
      "d5:1.5 c5:.5 a4:1 f4  g4:1 bb4 d5:2 ";
  const std::string home = "f5:1.5 e5:.5 d5:1 bb4  a4:1 c#5 e5:2";
  s.play(brass, fight + home, 0.38, 4, 0.1, 0.3);
  s.play(strings,
         "a4:1 c5 f5:2  e5:1.5 d5:.5 c5:2  bb4:1 d5 g5:1.5 f5:.5  f5:1 e5 d5:2 "
         "d5:1 f5 bb5:2  a5:1.5 g5:.5 f5:1 c5  d5:1 g5 bb5 a5:.5 g5  a5:2 g5:.5 f5 e5 c#5",
         0.34, 12, 0.1, 0.4);
  s.play(brass, fight + "g5:1.5 f5:.5 eb5:1 bb4  c#5:1 e5 a5:2", 0.36, 20, 0.1, 0.3);
  s.play(strings, fight + "g5:1.5 f5:.5 eb5:1 bb4  c#5:1 e5 a5:2", 0.2, 20, -0.1, 0.4, 12);
  const std::string stabs =
      "d5:1 -:.5 d5 f5:1 e5  d5:1 -:.5 d5 f5:1 g5  bb5:1.5 a5:.5 g5:1 d5  e5:1 c#5 a4:2";
  s.play(brass, stabs, 0.38, 28, 0.1, 0.3);
  s.play(brass, stabs, 0.24, 28, -0.2, 0.3, -12);
  const auto big = [] { return drum(130, 46, 0.34, 0.35); };
  const auto small = [] { return drum(230, 110, 0.16, 0.25); };
  s.beat(big, "x.....x...x.....", 0.55, 0, 28);
  s.beat(small, "....x..o....x.oo", 0.28, 0, 28, -0.3);
  s.beat([] { return hiss(7000, 0.04); }, "o.x.o.x.o.x.o.x.", 0.1, 4, 32, 0.35);
  s.beat(snare, "....x.......x...", 0.42, 4, 28, 0.05);
  s.beat(big, "x..x..x...x.x.x.", 0.5, 28, 31);
  s.beat(big, "x.x.x.x.xxxxxxxx", 0.45, 31, 32);
  s.beat(snare, "....x.......x.oo", 0.42, 28, 31);
  s.beat(snare, "o.o.o.o.ooooxxxx", 0.36, 31, 32);
  s.beat([] { return hiss(4200, 0.9); }, "x", 0.22, 4, 5, 0.2, 0.4);
  s.beat([] { return hiss(4200, 0.9); }, "x", 0.22, 12, 13, -0.2, 0.4);
  s.beat([] { return hiss(4200, 0.9); }, "x", 0.22, 20, 21, 0.2, 0.4);
  return s.finish(0.14, 0.8);
}

// -- effects --------------------------------------------------------------------------------------

// Noise through a band-pass filter whose frequency glides.
Wave whoosh(double seconds, double from, double to, double width = 2) {
  Filter filter;
  return tone(seconds, [&](double t) {
    const double x = t / seconds;
    return filter(noise(), from * std::pow(to / from, x), width, 'b') *
           std::pow(std::sin(std::numbers::pi * std::pow(x, 0.7)), 2);
  });
}

Wave glide(double seconds, double from, double to, double rough = 0) {
  double phase = 0;
  Saw edge;
  return tone(seconds, [&](double t) {
    const double x = t / seconds, frequency = from * std::pow(to / from, x);
    phase += frequency / rate;
    const double out = std::sin(tau * phase) * (1 - rough) + rough * edge(frequency);
    return out * std::min(1.0, t * 200) * std::pow(1 - x, 0.8);
  });
}

class Effect {
 public:
  explicit Effect(double seconds) : mix_(seconds, false) {}

  Effect& add(const Wave& wave, double start, double volume, double echo = 0.15) {
    mix_.add(wave, start, volume, 0, echo);
    return *this;
  }
  // Plays notes one after the other, `gap` seconds apart.
  Effect& run(const Instrument& instrument, const std::string& notes, double start, double gap,
              double volume, double length = 0.2, double echo = 0.25) {
    int i = 0;
    for (const std::string& word : split(notes)) {
      std::istringstream chord(word);
      for (std::string note; std::getline(chord, note, '+');)
        mix_.add(instrument(pitch(keyOf(note)), length), start + gap * i, volume, 0, echo);
      ++i;
    }
    return *this;
  }
  Stereo finish(double loudness) {
    Stereo out = mix_.finish(loudness, 0.7);
    // Fade out, because an abrupt end causes a click.
    const std::size_t fade = std::size_t(rate * 0.03);
    for (Wave* side : {&out.left, &out.right})
      for (std::size_t i = 0; i < fade; ++i)
        (*side)[side->size() - 1 - i] *= double(i) / double(fade);
    return out;
  }

 private:
  Mix mix_;
};

void effects(const std::function<void(const std::string&, double, Effect&)>& write) {
  const auto make = [&](const std::string& name, double seconds, double loudness,
                        const std::function<void(Effect&)>& fill) {
    Effect effect(seconds);
    fill(effect);
    write(name, loudness, effect);
  };
  const auto thump = [](double low = 48) { return drum(170, low, 0.2, 0.4); };

  make("click", 0.16, 0.13, [&](Effect& e) {
    e.run(marimba, "g5 d6", 0, 0.022, 0.6).add(hiss(3000, 0.012), 0, 0.35, 0.02);
  });
  make("purchase", 1.1, 0.13, [&](Effect& e) {
    e.add(hiss(4500, 0.03), 0, 0.4).add(thump(120), 0, 0.25).run(bell, "b5 e6", 0.06, 0.09, 0.6);
    e.run(glass, "e7 b6 g#7 e7 b7", 0.2, 0.045, 0.18);
  });
  make("chest_opening", 1.9, 0.13, [&](Effect& e) {
    Filter wood;
    Saw edge;
    e.add(tone(0.55,
               [&](double t) {
                 const double slip = edge(34 + 50 * t + 10 * std::sin(t * 40));
                 return wood(std::pow(std::max(0.0, slip), 12), 900 + 700 * t, 4, 'b') *
                        std::sin(std::numbers::pi * t / 0.55);
               }),
          0, 1.6);
    e.add(thump(90), 0.52, 0.5)
        .run(harp, "g4 b4 d5 g5 b5 d6 g6", 0.6, 0.06, 0.5)
        .run(bell, "g6 d7", 1.04, 0.1, 0.3);
  });
  make("crystal_opening", 2.0, 0.13, [&](Effect& e) {
    e.run(glass, "e6 g6 b6 e6 g6 c7 e7 g6 c7 e7 g7", 0, 0.055, 0.2)
        .add(whoosh(0.75, 600, 6000), 0, 0.5);
    e.add(hiss(5000, 0.3), 0.7, 0.5)
        .run(bell, "c6+e6+g6 c7", 0.7, 0.16, 0.35)
        .run(glass, "g7 e7 c7 g6", 0.86, 0.08, 0.16);
  });
  make("level_up", 1.7, 0.13, [&](Effect& e) {
    e.run(glass, "c5 e5 g5 c6", 0, 0.08, 0.4)
        .run(brass, "c4+e4+g4+c5", 0.34, 0.1, 0.26, 0.7)
        .run(bell, "e6 g6 c7", 0.36, 0.1, 0.24);
  });
  make("hero_training", 1.5, 0.13, [&](Effect& e) {
    for (int i = 0; i < 3; ++i)
      e.add(whoosh(0.14, 700, 2400), i * 0.22, 0.5).add(thump(70 + 14 * i), 0.1 + i * 0.22, 0.6);
    e.run(marimba, "g4 b4 d5", 0.1, 0.22, 0.4).run(bell, "g5+d6 g6", 0.76, 0.1, 0.4);
  });
  make("hero_fusion", 2.3, 0.13, [&](Effect& e) {
    e.add(whoosh(1.0, 200, 5000), 0, 0.8).add(glide(1.0, 180, 1400), 0, 0.16, 0.3);
    e.run(glass, "d5 f#5 a5 d6 f#6 a6 d7", 0.15, 0.115, 0.18)
        .add(thump(40), 1.0, 0.9)
        .add(hiss(3000, 0.4), 1.0, 0.4);
    e.run(choir, "d4+a4+d5+f#5", 1.0, 0.1, 0.3, 0.7).run(bell, "d6 a6 d7", 1.04, 0.1, 0.3);
  });
  make("equip_item", 0.7, 0.12, [&](Effect& e) {
    e.add(hiss(2200, 0.05, 'b'), 0, 0.7)
        .run(chime({{1, 1}, {1.51, 0.8}, {2.63, 0.6}, {4.1, 0.4}}, 0.28), "a5 e6", 0.06, 0.07, 0.4)
        .add(thump(110), 0.06, 0.35);
  });
  const char* stars[] = {"c6 g6", "e6 b6", "g6 c7 e7 g7"};
  for (int i = 0; i < 3; ++i) {
    make("victory_" + std::to_string(i + 1) + "_star", 1.0 + 0.2 * i, 0.12, [&](Effect& e) {
      e.add(whoosh(0.12, 900, 3500), 0, 0.4)
          .add(thump(90), 0.1, 0.3)
          .run(bell, stars[i], 0.1, 0.07, 0.5);
    });
  }
  make("battle_victory", 3.6, 0.14, [&](Effect& e) {
    const auto tutti = [&](const std::string& notes, double at, double length) {
      e.run(brass, notes, at, 0.1, 0.28, length, 0.3)
          .run(strings, notes, at, 0.1, 0.12, length, 0.3);
    };
    tutti("g3+d4+g4+b4", 0, 0.13);
    tutti("g3+d4+g4+b4", 0.2, 0.13);
    tutti("g3+d4+g4+b4", 0.4, 0.13);
    tutti("c4+e4+g4+c5", 0.6, 0.5);
    tutti("a3+d4+f#4+d5", 1.15, 0.32);
    tutti("g3+d4+g4+b4+g5", 1.55, 1.3);
    e.run(bell, "g5 b5 d6 g6", 1.58, 0.09, 0.22).add(hiss(4200, 0.8), 1.55, 0.3);
    for (double at : {0.0, 0.2, 0.4, 0.6, 1.15, 1.55}) e.add(thump(60), at, 0.4);
  });
  make("battle_defeat", 3.2, 0.12, [&](Effect& e) {
    e.run(strings, "d4+f4+a4", 0, 0.1, 0.26, 0.6).run(strings, "c4+eb4+ab4", 0.65, 0.1, 0.26, 0.6);
    e.run(strings, "g3+bb3+d4+g4", 1.3, 0.1, 0.26, 1.2)
        .run(flute, "a5", 0, 0.1, 0.22, 0.6)
        .run(flute, "ab5", 0.65, 0.1, 0.22, 0.6);
    e.run(flute, "g5", 1.3, 0.1, 0.22, 1.1).add(thump(42), 1.3, 0.5);
  });
  make("hit", 0.4, 0.14,
       [&](Effect& e) { e.add(thump(60), 0, 1).add(hiss(1200, 0.07, 'b'), 0, 0.9, 0.05); });
  make("heal", 1.3, 0.12, [&](Effect& e) {
    e.run(harp, "f4 a4 c5 f5 a5 c6", 0, 0.07, 0.5)
        .run(flute, "c6", 0.3, 0.1, 0.14, 0.4)
        .run(glass, "f6 c7", 0.44, 0.12, 0.25);
  });
  make("magic", 1.1, 0.12, [&](Effect& e) {
    e.add(whoosh(0.5, 500, 4200), 0, 0.5)
        .run(glass, "d6 a6 e6 b6 f#6 d7 a7", 0.04, 0.06, 0.3)
        .add(glide(0.45, 400, 1500), 0, 0.14);
  });
  make("error", 0.5, 0.12,
       [&](Effect& e) { e.run(bowed(0.005, 0.05, 3, 0.002), "e3+bb3 d3+ab3", 0, 0.15, 0.5, 0.1); });
  make("slash", 0.5, 0.13, [&](Effect& e) {
    e.add(whoosh(0.22, 1200, 5200, 3), 0, 1.2)
        .run(chime({{1, 1}, {2.4, 0.7}, {3.9, 0.5}}, 0.2), "e7", 0.1, 0.1, 0.18)
        .add(thump(110), 0.13, 0.3);
  });
  make("fire", 1.1, 0.13, [&](Effect& e) {
    Filter low;
    e.add(whoosh(0.9, 900, 260, 0.9), 0, 1).add(thump(44), 0.05, 0.7);
    e.add(tone(0.9,
               [&](double t) {
                 return low(noise() > 0.996 ? noise() * 9 : 0, 2600, 2, 'b') * (1 - t / 0.9);
               }),
          0.1, 1.2);
  });
  make("water", 1.1, 0.12, [&](Effect& e) {
    e.add(whoosh(0.9, 400, 1800, 1), 0, 0.9);
    for (int i = 0; i < 9; ++i)
      e.add(glide(0.07, 420 + 90 * (i * 5 % 7), 900 + 150 * (i * 3 % 5)), 0.15 + i * 0.075, 0.3);
  });
  make("electric", 0.8, 0.12, [&](Effect& e) {
    Filter high;
    Saw edge;
    double size = 1;
    e.add(tone(0.6,
               [&](double t) {
                 if (noise() > 0.998) size = std::fabs(noise());
                 return high(edge(95 + 30 * noise()) * size + noise() * 0.4 * size, 1600, 1, 'h') *
                        (1 - t / 0.6);
               }),
          0, 0.9)
        .add(thump(80), 0, 0.5);
  });
  make("nature", 0.9, 0.12, [&](Effect& e) {
    e.add(whoosh(0.4, 2600, 700, 2), 0, 0.8)
        .run(marimba, "e4 g4 b4 e5", 0.05, 0.07, 0.5)
        .add(hiss(3800, 0.12), 0.28, 0.35);
  });
  make("shadow", 1.2, 0.13, [&](Effect& e) {
    e.add(glide(0.9, 240, 58, 0.4), 0, 0.6, 0.4)
        .add(whoosh(0.9, 1500, 200), 0, 0.7)
        .run(choir, "c4+gb4", 0, 0.1, 0.3, 0.4);
  });
  make("gear", 0.8, 0.12, [&](Effect& e) {
    for (int i = 0; i < 7; ++i)
      e.add(hiss(2400 + 300 * (i % 2), 0.018, 'b'), i * 0.055, 0.9)
          .add(drum(420, 300, 0.03, 0.3), i * 0.055, 0.3);
    e.run(chime({{1, 1}, {1.47, 0.8}, {2.9, 0.5}}, 0.35), "d5", 0.4, 0.1, 0.5)
        .add(thump(90), 0.4, 0.5);
  });
  make("warp", 1.0, 0.12, [&](Effect& e) {
    double phase = 0;
    e.add(tone(0.8,
               [&](double t) {
                 phase += (300 + 700 * t + 240 * std::sin(tau * (7 + 14 * t) * t)) / rate;
                 return std::sin(tau * phase) * std::sin(std::numbers::pi * t / 0.8);
               }),
          0, 0.5, 0.4)
        .add(whoosh(0.8, 300, 3000), 0, 0.5);
  });
  make("shield", 0.9, 0.12, [&](Effect& e) {
    e.run(chime({{1, 1}, {1.5, 0.6}, {2.67, 0.4}}, 0.6), "d4 a4", 0, 0.04, 0.5)
        .add(thump(70), 0, 0.5)
        .run(glass, "d6", 0.06, 0.1, 0.25);
  });
  make("buff", 0.9, 0.12, [&](Effect& e) {
    e.add(glide(0.4, 300, 900), 0, 0.2)
        .run(glass, "d5 f#5 a5 d6", 0, 0.08, 0.4)
        .run(bell, "a6", 0.32, 0.1, 0.2);
  });
  make("debuff", 0.9, 0.12, [&](Effect& e) {
    e.add(glide(0.5, 700, 190, 0.15), 0, 0.3).run(glass, "bb5 gb5 eb5 c5", 0, 0.09, 0.35);
  });
  make("poison", 1.0, 0.12, [&](Effect& e) {
    for (int i = 0; i < 8; ++i)
      e.add(glide(0.09, 130 + 40 * (i * 3 % 5), 380 + 60 * (i * 5 % 4)), i * 0.085, 0.5);
    e.add(hiss(3400, 0.35), 0.1, 0.25);
  });
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 2) return 1;
  const std::string folder = arguments[1];
  write(folder + "/music/Menu.wav", menu(), false);
  write(folder + "/music/Theme.wav", theme(), false);
  write(folder + "/music/Boss.wav", boss(), false);
  effects([&](const std::string& name, double loudness, Effect& effect) {
    write(folder + "/sound/" + name + ".wav", effect.finish(loudness), true);
  });
}
