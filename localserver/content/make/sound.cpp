// Renders the game's music and sound effects as WAV files. sound.py builds and runs this program,
// and then compresses the files.

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <fstream>
#include <functional>
#include <initializer_list>
#include <numbers>
#include <random>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

constexpr double rate = 44100;  // samples per second
constexpr double tau = 2 * std::numbers::pi;

using Wave = std::vector<double>;

// All sounds share this generator, so add new sounds at the end. Otherwise the existing ones
// change.
std::mt19937 dice(7);
double noise() { return std::uniform_real_distribution<>(-1, 1)(dice); }

// Returns the frequency of a MIDI number.
double pitch(int key) {
  constexpr int a4 = 69;
  return 440 * std::exp2((key - a4) / 12.0);
}

// Returns the MIDI number of a note, such as 73 for "c#5". Flats are written with b, as in "bb4".
int keyOf(const std::string& name) {
  static const int stepsAboveC[] = {9, 11, 0, 2, 4, 5, 7};  // for the letters a to g
  int key = stepsAboveC[name[0] - 'a'];
  if (name[1] == '#') ++key;
  if (name[1] == 'b') --key;
  const int octave = name.back() - '0';
  return key + 12 * (octave + 1);
}

// -- filters and shapes ---------------------------------------------------------------------------

// The frequencies that a filter lets through.
enum class Pass { low, band, high };

// A two-pole filter whose frequency can change with every sample.
struct Filter {
  double low = 0, band = 0;

  double operator()(double in, double frequency, double resonance, Pass pass = Pass::low) {
    // Near a sixth of the sample rate, this kind of filter becomes unstable.
    const double f = 2 * std::sin(std::numbers::pi * std::min(frequency, rate / 7) / rate);
    const double damping = 1 / resonance;
    low += f * band;
    const double high = in - low - damping * band;
    band += f * high;

    if (pass == Pass::low) return low;
    return pass == Pass::high ? high : band;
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

// Returns the sum of a tone and its overtones, whose frequencies are multiples of the tone's.
double harmonics(double phase, std::initializer_list<double> volumes) {
  double sum = 0;
  int multiple = 1;
  for (const double volume : volumes) {
    sum += volume * std::sin(multiple * tau * phase);
    ++multiple;
  }
  return sum;
}

// Falls from 1 towards 0. After 1 / `speed` seconds, about a third is left.
double falling(double t, double speed) { return std::exp(-t * speed); }

// Rises from 0 to 1 within 1 / `speed` seconds. An abrupt start would cause a click.
double softStart(double t, double speed) { return std::min(1.0, t * speed); }

// An envelope that rises for `attack` seconds, and falls for `release` seconds after the end.
double held(double t, double length, double attack, double release) {
  const double up = std::min(1.0, t / attack);
  const double down = t < length ? 1 : std::max(0.0, 1 - (t - length) / release);
  return up * down * down;
}

// A frequency that swings up and down, as when a player moves the finger on a string.
struct Vibrato {
  double depth;  // relative to the frequency of the note
  double swingsPerSecond;
  double start = 0;  // seconds without vibrato
  double rise;       // seconds until the vibrato has reached its full depth

  // Returns the factor for the frequency of the note.
  double at(double t) const {
    const double strength = std::min(1.0, std::max(0.0, t - start) / rise);
    return 1 + depth * strength * std::sin(tau * swingsPerSecond * t);
  }
};

// Returns a sound of this length. `at` returns its value after `t` seconds.
Wave tone(double seconds, const std::function<double(double t)>& at) {
  Wave wave(std::size_t(seconds * rate));
  for (std::size_t i = 0; i < wave.size(); ++i) wave[i] = at(i / rate);
  return wave;
}

// -- instruments ----------------------------------------------------------------------------------

// Returns the sound of a note. The length is in seconds, and instruments that ring by themselves
// ignore it.
using Instrument = std::function<Wave(double frequency, double length)>;

// Returns noise for the start of a string. Its average is 0, so that the string swings evenly.
Wave pluck(std::size_t samples, double brightness) {
  Wave string(samples);
  double soft = 0, mean = 0;
  for (double& sample : string) {
    soft += brightness * (noise() - soft);
    sample = soft;
    mean += sample / double(samples);
  }
  for (double& sample : string) sample -= mean;
  return string;
}

// A string that swings after it was plucked (the Karplus-Strong algorithm). The samples of one
// swing are repeated, and each time neighbours are averaged. This makes the sound duller and
// softer.
class SwingingString {
 public:
  SwingingString(double frequency, double sustain, double brightness) {
    // A swing rarely takes a whole number of samples. Averaging delays it by half a sample, and an
    // all-pass filter by the remaining fraction.
    const double period = rate / frequency - 0.5;
    const std::size_t wholeSamples = std::size_t(period);
    const double fraction = period - double(wholeSamples);
    allPass_ = (1 - fraction) / (1 + fraction);

    kept_ = std::pow(sustain, 220 / frequency);  // high notes repeat more often
    swing_ = pluck(wholeSamples, brightness);
  }

  double nextSample() {
    const double sample = swing_[at_];
    const double average = kept_ * 0.5 * (sample + lastSample_);
    delayed_ = allPass_ * (average - delayed_) + lastAverage_;
    lastSample_ = sample;
    lastAverage_ = average;

    swing_[at_] = delayed_;
    at_ = (at_ + 1) % swing_.size();
    return sample;
  }

 private:
  double allPass_;
  double kept_;  // part of the volume that is left after each swing
  Wave swing_;
  std::size_t at_ = 0;
  double lastSample_ = 0, lastAverage_ = 0, delayed_ = 0;
};

// A string that is plucked once. It rings longer if `sustain` is close to 1.
Instrument plucked(double sustain, double brightness, double seconds) {
  return [=](double frequency, double) {
    SwingingString string(frequency, sustain, brightness);
    return tone(seconds, [&](double t) {
      constexpr double volume = 1.6;
      const double fadeOut = std::min(1.0, (seconds - t) * 8);
      return string.nextSample() * volume * fadeOut;
    });
  };
}

Wave flute(double frequency, double length) {
  constexpr double attack = 0.05, release = 0.16;  // seconds
  constexpr Vibrato vibrato{.depth = 0.005, .swingsPerSecond = 5.2, .start = 0.18, .rise = 0.25};
  Filter air;
  double phase = 0;
  return tone(length + release, [&](double t) {
    phase += frequency * vibrato.at(t) / rate;
    const double body = harmonics(phase, {1, 0.32, 0.14, 0.05});
    // The player's breath is strongest at the start of the note.
    const double breathVolume = 0.05 + 0.25 * falling(t, 28);
    const double breath = air(noise(), frequency * 2, 3, Pass::band) * breathVolume;
    return 0.55 * (body + breath) * held(t, length, attack, release);
  });
}

// The sound of a group of string or brass players.
struct Ensemble {
  double attack, release;  // seconds
  double brightness;       // highest frequency that is heard, relative to the note
  double detuning;         // difference between two players, relative to the note
  double bite = 0;         // additional brightness at the start of a note
};

// Five players with the same note. The one in the middle is exactly in tune.
struct Unison {
  Saw players[5];

  double operator()(double frequency, double detuning) {
    double sum = 0;
    for (int i = 0; i < 5; ++i) {
      const double difference = detuning * (i - 2);
      sum += players[i](frequency * (1 + difference));
    }
    return sum;
  }
};

// Several slightly detuned sawtooth waves, with a filter that closes after the start.
Instrument bowed(const Ensemble& ensemble) {
  return [=](double frequency, double length) {
    constexpr Vibrato vibrato{.depth = 0.003, .swingsPerSecond = 5.5, .rise = 0.5};
    Filter filter;
    Unison unison;
    return tone(length + ensemble.release, [&](double t) {
      const double sound = unison(frequency * vibrato.at(t), ensemble.detuning);
      const double brightness = ensemble.brightness + ensemble.bite * falling(t, 7);
      const double highest = frequency * brightness + 200;
      return 0.3 * filter(sound, highest, 0.8) * held(t, length, ensemble.attack, ensemble.release);
    });
  };
}

// One of the frequencies in the sound of a bell.
struct Partial {
  double ratio;  // relative to the frequency of the note
  double volume;
};

// A bell or another body that is struck once and fades away within about `decay` seconds.
Instrument chime(const std::vector<Partial>& partials, double decay) {
  return [=](double frequency, double) {
    const double seconds = decay * 2.2;  // by then, less than 1 % of the sound is left
    return tone(seconds, [&](double t) {
      double sum = 0;
      for (const auto& [ratio, volume] : partials) {
        // High partials fade faster.
        const double fading = std::exp(-t * 3 * std::sqrt(ratio) / decay);
        sum += volume * std::sin(tau * frequency * ratio * t) * fading;
      }
      return 0.5 * sum * softStart(t, 900);
    });
  };
}

Wave bass(double frequency, double length) {
  constexpr double attack = 0.006, release = 0.08;  // seconds
  Filter filter;
  Saw edge;
  return tone(length + release, [&](double t) {
    const double warmth = 0.5 * std::sin(tau * frequency * t);
    const double buzz = 0.25 * edge(frequency);
    const double body = triangle(frequency * t) + warmth + buzz;
    // As on a plucked string, the sound becomes duller and softer after the start.
    const double highest = 260 + 900 * falling(t, 9);
    const double volume = 0.55 + 0.45 * falling(t, 3);
    return 0.75 * filter(body, highest, 0.9) * held(t, length, attack, release) * volume;
  });
}

// Four singers who are slightly out of tune, and whose vibratos have different speeds.
struct Singers {
  Saw voices[4];

  double operator()(double frequency, double t) {
    double sum = 0;
    for (int i = 0; i < 4; ++i) {
      const double detuning = 0.004 * (i - 1.5);
      const double swingsPerSecond = 4.6 + 0.3 * i;
      const double vibrato = 0.003 * std::sin(tau * swingsPerSecond * t);
      sum += voices[i](frequency * (1 + detuning + vibrato));
    }
    return sum;
  }
};

// Turns a sound into a vowel by stressing three frequencies, as the mouth of a singer does.
struct Vowel {
  Filter low, middle, high;

  double operator()(double in) {
    return low(in, 620, 5, Pass::band) + 0.6 * middle(in, 1080, 7, Pass::band) +
           0.25 * high(in, 2500, 8, Pass::band);
  }
};

Wave choir(double frequency, double length) {
  constexpr double attack = 0.22, release = 0.5;  // seconds
  Singers singers;
  Vowel vowel;
  return tone(length + release, [&](double t) {
    return 0.32 * vowel(singers(frequency, t)) * held(t, length, attack, release);
  });
}

// The skin of a drum, whose frequency quickly falls from `from` to `to`, and the click of the
// stick.
Wave drum(double from, double to, double decay, double clickVolume) {
  double phase = 0;
  Filter filter;
  return tone(decay * 3, [&](double t) {
    const double frequency = to + (from - to) * falling(t, 28);
    phase += frequency / rate;
    const double skin = std::sin(tau * phase) * falling(t / decay, 2.2);
    const double click = clickVolume * filter(noise(), 2400, 1) * falling(t, 90);
    return skin + click;
  });
}

// Noise that fades away within about `decay` seconds, as of a cymbal or a brush.
Wave hiss(double frequency, double decay, Pass pass = Pass::high) {
  Filter filter;
  return tone(decay * 3, [&](double t) {
    return 0.6 * filter(noise(), frequency, 1, pass) * falling(t / decay, 2.4);
  });
}

Wave snare() {
  const Wave skin = drum(260, 180, 0.09, 0.3);
  const Wave wires = hiss(1900, 0.16);
  Wave both = skin;
  both.resize(std::max(skin.size(), wires.size()));
  for (std::size_t i = 0; i < wires.size(); ++i) both[i] = 0.6 * both[i] + 0.8 * wires[i];
  return both;
}

const Instrument harp = plucked(0.994, 0.5, 2.4);
const Instrument pizzicato = plucked(0.965, 0.6, 0.7);
const Instrument strings =
    bowed({.attack = 0.09, .release = 0.3, .brightness = 4, .detuning = 0.0035});
const Instrument pad = bowed({.attack = 0.7, .release = 0.9, .brightness = 2.2, .detuning = 0.005});
const Instrument shortStrings =
    bowed({.attack = 0.012, .release = 0.07, .brightness = 4.5, .detuning = 0.003, .bite = 5});
const Instrument brass =
    bowed({.attack = 0.03, .release = 0.14, .brightness = 2.6, .detuning = 0.002, .bite = 4.5});
const Instrument bell = chime({{1, 1}, {2.76, 0.45}, {5.4, 0.22}, {8.9, 0.08}}, 1.3);
const Instrument glass = chime({{1, 1}, {2, 0.3}, {3.01, 0.18}, {4.2, 0.1}}, 0.8);
const Instrument marimba = chime({{1, 1}, {3.98, 0.3}, {9.9, 0.1}}, 0.34);

// -- mixing ---------------------------------------------------------------------------------------

struct Stereo {
  Wave left, right;
  explicit Stereo(double seconds) : left(std::size_t(seconds * rate)), right(left.size()) {}
};

// Delays a sound by some samples.
class Delay {
 public:
  explicit Delay(int samples) : line_(std::size_t(samples)) {}

  // Returns the sample that leaves the delay next.
  double next() const { return line_[at_]; }
  // Replaces it with a new sample, which leaves the delay after all others.
  void replace(double sample) {
    line_[at_] = sample;
    at_ = (at_ + 1) % line_.size();
  }

 private:
  Wave line_;
  std::size_t at_ = 0;
};

// Returns the echoes from one wall of a room. The distance is in samples.
Wave echoesFrom(int distance, const Wave& in, double reflection) {
  Wave echoes;
  echoes.reserve(in.size());
  Delay room(distance);
  double soft = 0;
  for (const double sample : in) {
    const double echo = room.next();
    soft = echo * 0.75 + soft * 0.25;  // walls swallow high frequencies
    room.replace(sample + soft * reflection);
    echoes.push_back(echo);
  }
  return echoes;
}

// Turns single echoes into a continuous sound with an all-pass filter.
void blur(Wave& sound, int distance) {
  Delay delay(distance);
  for (double& sample : sound) {
    const double earlier = delay.next();
    delay.replace(sample + earlier * 0.5);
    sample = earlier - sample * 0.5;
  }
}

// Returns the sound as it returns from the walls of a room (a Schroeder reverb). It lasts longer if
// `reflection` is close to 1. `shift` changes the distances of the walls, in samples.
Wave echoOf(const Wave& in, double reflection, int shift) {
  static const int walls[] = {1116, 1188, 1277, 1356, 1422, 1491};
  static const int blurs[] = {556, 441, 341};
  Wave out(in.size());
  for (const int distance : walls) {
    const Wave echoes = echoesFrom(distance + shift, in, reflection);
    for (std::size_t i = 0; i < out.size(); ++i) out[i] += echoes[i] / std::size(walls);
  }
  for (const int distance : blurs) blur(out, distance + shift);
  return out;
}

// Returns the power of a part of a sound.
double powerOf(const Stereo& sound, std::size_t first, std::size_t count) {
  double sum = 0;
  for (std::size_t i = first; i < first + count; ++i)
    sum += sound.left[i] * sound.left[i] + sound.right[i] * sound.right[i];
  return sum / double(2 * count);
}

// Returns the average power of the louder half of a sound, so that silence doesn't count.
double averagePower(const Stereo& sound) {
  const std::size_t step = std::size_t(rate / 20);  // samples in a twentieth of a second
  std::vector<double> powers;
  for (std::size_t i = 0; i + step <= sound.left.size(); i += step)
    powers.push_back(powerOf(sound, i, step));

  std::sort(powers.begin(), powers.end(), std::greater<>());
  powers.resize(std::max<std::size_t>(1, powers.size() / 2));
  double mean = 0;
  for (const double power : powers) mean += power / double(powers.size());
  return mean;
}

// Compresses loud samples, so that none exceeds 0.86.
double softlyClipped(double sample) {
  constexpr double knee = 0.55, top = 0.86;
  const double size = std::fabs(sample);
  if (size < knee) return sample;
  return std::copysign(knee + (top - knee) * std::tanh((size - knee) / (top - knee)), sample);
}

// How a sound is added to a mix.
struct Placement {
  double start;  // seconds
  double volume;
  double pan = 0;  // from -1 (left) to 1 (right)
  double echo = 0.15;
};

// Places sounds on a timeline. In a loop, sounds that last beyond the end continue at the start.
class Mix {
 public:
  enum class Kind { once, loop };

  Mix(double seconds, Kind kind) : dry_(seconds), wet_(seconds), isLoop_(kind == Kind::loop) {}

  void add(const Wave& wave, const Placement& placement) {
    const auto& [start, volume, pan, echo] = placement;
    const double left = volume * std::sqrt(0.5 - pan / 2);
    const double right = volume * std::sqrt(0.5 + pan / 2);
    const std::size_t from = std::size_t(std::max(0.0, start) * rate), size = dry_.left.size();
    for (std::size_t i = 0; i < wave.size(); ++i) {
      std::size_t at = from + i;
      if (at >= size && !isLoop_) break;
      at %= size;
      dry_.left[at] += left * wave[i];
      dry_.right[at] += right * wave[i];
      wet_.left[at] += echo * left * wave[i];
      wet_.right[at] += echo * right * wave[i];
    }
  }

  // Returns the mix at this average loudness, with softly clipped peaks.
  Stereo finish(double loudness, double reflection) const {
    constexpr int wider = 23;  // samples by which the right ear hears the echoes later
    const Wave left = echo(wet_.left, reflection, 0);
    const Wave right = echo(wet_.right, reflection, wider);
    Stereo out = dry_;
    for (std::size_t i = 0; i < left.size(); ++i) {
      out.left[i] += left[i];
      out.right[i] += right[i];
    }

    const double gain = loudness / std::sqrt(averagePower(out) + 1e-12);  // silence stays silent
    for (double& sample : out.left) sample = softlyClipped(sample * gain);
    for (double& sample : out.right) sample = softlyClipped(sample * gain);
    return out;
  }

 private:
  Wave echo(const Wave& in, double reflection, int shift) const {
    if (!isLoop_) return echoOf(in, reflection, shift);

    // Play the loop twice, so that the echo from its end is heard at its start.
    Wave twice = in;
    twice.insert(twice.end(), in.begin(), in.end());
    const Wave out = echoOf(twice, reflection, shift);
    return Wave(out.begin() + std::ptrdiff_t(in.size()), out.end());
  }

  Stereo dry_, wet_;  // the sounds themselves, and what the room hears of them
  bool isLoop_;
};

// Writes a WAV file with one channel (mono) or two (stereo).
void write(const std::string& path, const std::vector<Wave>& channels) {
  constexpr std::uint32_t bytesPerSample = 2;
  const std::size_t samples = channels[0].size();
  const std::uint32_t blockSize = std::uint32_t(channels.size()) * bytesPerSample;
  const std::uint32_t dataSize = std::uint32_t(samples) * blockSize;

  std::ofstream file(path, std::ios::binary);
  const auto put = [&](std::uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) file.put(char(value >> 8 * i));
  };
  file << "RIFF";
  put(36 + dataSize, 4);  // size of everything that follows
  file << "WAVE";

  file << "fmt ";
  put(16, 4);  // size of this section
  put(1, 2);   // uncompressed samples
  put(std::uint32_t(channels.size()), 2);
  put(std::uint32_t(rate), 4);
  put(std::uint32_t(rate) * blockSize, 4);  // bytes per second
  put(blockSize, 2);
  put(8 * bytesPerSample, 2);

  file << "data";
  put(dataSize, 4);
  for (std::size_t i = 0; i < samples; ++i) {
    for (const Wave& channel : channels) {
      // Mix::finish() has made sure that the sample is between -1 and 1.
      const auto sample = std::int16_t(std::lround(channel[i] * 32767));
      put(std::uint32_t(sample), bytesPerSample);
    }
  }
  if (!file.flush()) throw std::runtime_error("can't write " + path);
}

void writeStereo(const std::string& path, const Stereo& sound) {
  write(path, {sound.left, sound.right});
}

void writeMono(const std::string& path, const Stereo& sound) {
  Wave middle = sound.left;
  for (std::size_t i = 0; i < middle.size(); ++i) middle[i] = (middle[i] + sound.right[i]) / 2;
  write(path, {middle});
}

// -- music ----------------------------------------------------------------------------------------

std::vector<std::string> split(const std::string& text, char separator) {
  std::istringstream words(text);
  std::vector<std::string> all;
  for (std::string word; std::getline(words, word, separator);) {
    if (!word.empty()) all.push_back(word);
  }
  return all;
}

std::vector<std::string> wordsOf(const std::string& text) { return split(text, ' '); }

// Returns the notes of a chord such as "d3+f#3+a3".
std::vector<std::string> notesOf(const std::string& chord) { return split(chord, '+'); }

// How an instrument plays its notes.
struct Style {
  double volume;
  int bar = 0;  // where the first note begins
  double pan = 0;
  double echo = 0.25;
  int shift = 0;         // semitones by which everything is played higher
  double legato = 0.95;  // part of each note's time during which it is held
};

// How a drum plays its pattern.
struct Rhythm {
  double volume;
  int from, to;  // the first bar, and the one after the last
  double pan = 0;
  double echo = 0.12;
};

class Score {
 public:
  Score(double beatsPerMinute, int bars)
      : beat_(60 / beatsPerMinute), mix_(bars * 4 * beat_, Mix::Kind::loop) {}

  // Plays notes with their lengths in beats, such as "g5:1.5 a5 -:2 c4+e4+g4". A note without a
  // length is as long as the one before.
  void play(const Instrument& instrument, const std::string& notes, const Style& style) {
    double at = style.bar * 4, length = 1;  // beats
    for (const std::string& word : wordsOf(notes)) {
      const auto colon = word.find(':');
      if (colon != word.npos) length = std::atof(word.c_str() + colon + 1);
      const std::string chord = word.substr(0, colon);
      const bool isPause = chord == "-";
      if (!isPause) playChord(instrument, chord, at * beat_, length * beat_, style);
      at += length;
    }
  }

  // Each character of the pattern is a step of the bar: x is loud, o is soft, and anything else is
  // silent.
  void beat(const std::function<Wave()>& hit, const std::string& pattern, const Rhythm& rhythm) {
    for (int bar = rhythm.from; bar < rhythm.to; ++bar) {
      for (std::size_t i = 0; i < pattern.size(); ++i) {
        const bool isLoud = pattern[i] == 'x', isSoft = pattern[i] == 'o';
        if (!isLoud && !isSoft) continue;
        const double volume = (isLoud ? 1 : 0.5) * rhythm.volume * (1 + 0.1 * noise());
        const double start = (bar * 4 + double(i) * 4 / double(pattern.size())) * beat_;
        mix_.add(hit(), {start, volume, rhythm.pan, rhythm.echo});
      }
    }
  }

  Stereo finish(double loudness, double reflection) const {
    return mix_.finish(loudness, reflection);
  }

 private:
  void playChord(const Instrument& instrument, const std::string& chord, double start,
                 double length, const Style& style) {
    for (const std::string& note : notesOf(chord)) {
      // Vary the time and volume a little, as a human player would.
      const double late = 0.006 * (1 + noise());
      const double volume = style.volume * (1 + 0.08 * noise());
      const Wave sound = instrument(pitch(keyOf(note) + style.shift), length * style.legato);
      mix_.add(sound, {start + late, volume, style.pan, style.echo});
    }
  }

  double beat_;  // seconds
  Mix mix_;
};

// Returns the same note in a higher octave, such as "d5" for "d3" and 2.
std::string raised(const std::string& note, int octaves) {
  const std::string letter = note.substr(0, note.size() - 1);
  const int octave = note.back() - '0';
  return letter + std::to_string(octave + octaves);
}

// Returns the notes of a chord one by one. Each digit in `order` is the index of a note, and digits
// beyond the last note continue an octave higher: in "d3+f#3+a3", 2 is a3 and 3 is d4.
std::string broken(const std::string& chord, const std::string& order, const std::string& length) {
  const std::vector<std::string> notes = notesOf(chord);
  std::string all;
  for (const char digit : order) {
    const int index = digit - '0', count = int(notes.size());
    const std::string& note = notes[std::size_t(index % count)];
    const int octavesHigher = index / count;
    all += raised(note, octavesHigher) + ":" + length + " ";
  }
  return all;
}

// Returns the lowest note of a chord.
std::string rootOf(const std::string& chord) { return notesOf(chord).front(); }

// Plays the accompaniment for composeMenu().
void accompanyMenu(Score& score) {
  const auto chords = wordsOf(  // one for each bar
      "d3+f#3+a3 c#3+e3+a3 b2+d3+f#3 g2+b2+d3 f#2+a2+d3 g2+b2+d3 e2+g2+b2 a2+c#3+e3 "
      "d3+f#3+a3 c#3+e3+a3 b2+d3+f#3 f#2+a2+c#3 g2+b2+d3 f#2+a2+d3 e2+g2+b2 d2+f#2+a2");
  for (int bar = 0; bar < int(chords.size()); ++bar) {
    const std::string& chord = chords[std::size_t(bar)];
    const std::string root = rootOf(chord);
    const char* order = bar % 2 ? "02354532" : "01354312";
    score.play(harp, broken(chord, order, "0.5"),
               {.volume = 0.34, .bar = bar, .pan = -0.3, .echo = 0.35});
    score.play(pad, chord + ":4",
               {.volume = 0.13, .bar = bar, .pan = 0.15, .echo = 0.45, .shift = 12, .legato = 1});
    score.play(bass, root + ":2.9 " + root + ":1.1", {.volume = 0.24, .bar = bar, .echo = 0.05});
  }
}

// See Score::play() for the notation.
Stereo composeMenu() {
  Score score(80, 16);
  accompanyMenu(score);

  const std::string melody =
      "f#5:1.5 e5:.5 d5:1 a4  e5:1.5 d5:.5 c#5:1 a4  d5:1 e5:.5 f#5 b5:1 a5  g5:1.5 f#5:.5 d5:2 "
      "f#5:1.5 e5:.5 d5:1 f#5  b5:1.5 a5:.5 g5:1 b5  a5:1 g5:.5 f#5 e5:1 g5  a5:2 e5:1 c#5 "
      "f#5:1.5 e5:.5 d5:1 a5  a5:1.5 f#5:.5 e5:1 c#5  d5:1 c#5:.5 d5 f#5:1 b5  a5:1.5 f#5:.5 c#5:2 "
      "b4:1 d5 g5 b5  a5:1.5 f#5:.5 d5:2  e5:1 g5:.5 f#5 e5:1 c#5  d5:3 -:1";
  const std::string replies =  // in the second half of every fourth bar
      "-:2 a6:.5 f#6 d6:1 -:12 -:2 e6:.5 a6 c#7:1 -:12 "
      "-:2 f#6:.5 c#6 a5:1 -:12 -:2 d6:.5 f#6 a6:1";
  const std::string secondVoice = "f#4:4 e4 d4 c#4 d4 f#4 g4 a4:2 f#4";
  score.play(flute, melody, {.volume = 0.3, .pan = 0.1, .echo = 0.5});
  score.play(bell, replies, {.volume = 0.1, .bar = 3, .pan = 0.4, .echo = 0.6});
  score.play(strings, secondVoice, {.volume = 0.15, .bar = 8, .pan = -0.2, .echo = 0.4});
  return score.finish(0.125, 0.86);
}

// See Score::play() for the notation.
Stereo composeTheme() {
  Score score(112, 24);
  const std::string a = "g2+b2+d3 c3+e3+g3 b2+d3+g3 d3+f#3+a3 e2+g2+b2 c3+e3+g3 a2+c3+e3 g2+b2+d3 ";
  const std::string b =
      "e2+g2+b2 d3+f#3+a3 c3+e3+g3 g2+b2+d3 a2+c3+e3 e2+g2+b2 c3+e3+g3 d3+f#3+c4 ";
  const auto chords = wordsOf(a + b + a);
  for (int bar = 0; bar < int(chords.size()); ++bar) {
    const std::string& chord = chords[std::size_t(bar)];
    const std::string root = rootOf(chord), highest = notesOf(chord).back();
    const bool isMiddlePart = bar / 8 == 1;
    const bool isCadence = bar % 8 == 6 && !isMiddlePart;
    if (isCadence) {
      score.play(bass, "a2:1.8 -:.2 d3:1.8 -:.2", {.volume = 0.28, .bar = bar, .echo = 0.04});
      score.play(pizzicato, "-:.5 a3+c4+e4 -:.5 a3+c4+e4 -:.5 d4+f#4+a4 -:.5 d4+f#4+a4",
                 {.volume = 0.24, .bar = bar, .pan = -0.35, .echo = 0.2});
    } else {
      score.play(bass, root + ":1.4 " + root + ":.5 " + highest + ":1.4 " + root + ":.7",
                 {.volume = 0.28, .bar = bar, .echo = 0.04});
      score.play(pizzicato,
                 "-:.5 " + chord + ":.5 -:.5 " + chord + " -:.5 " + chord + " -:.25 " + chord +
                     ":.25 " + chord + ":.5",
                 {.volume = 0.24, .bar = bar, .pan = -0.35, .echo = 0.2, .shift = 12});
    }
    const char* order = bar % 2 ? "34534354" : "35435345";
    score.play(marimba, broken(chord, order, "0.5"),
               {.volume = 0.3, .bar = bar, .pan = 0.35, .echo = 0.2, .shift = 12});
    score.play(isMiddlePart ? strings : pad, chord + ":4",
               {.volume = isMiddlePart ? 0.1 : 0.09,
                .bar = bar,
                .pan = 0.1,
                .echo = 0.35,
                .shift = 12,
                .legato = 1});
  }

  const std::string tune =
      "d5:.5 g5 b5:1 a5:.5 g5 d5:1  e5:.5 g5 c6:1 b5:.5 a5 g5:1  b5:.5 a5 g5 a5 b5:1 d6  a5:2.5 "
      "f#5:.5 a5:1 "
      "g5:.5 b5 e6:1 d6:.5 b5 g5:1  e5:.5 g5 c6:1 b5:.5 a5 g5:1  a5:.5 b5 c6 a5 f#5 g5 a5 f#5  "
      "g5:3 -:1 ";
  const std::string middle =
      "e5:1 g5:.5 b5 a5:1 g5  f#5:1 a5:.5 d6 a5:2  e5:1 g5:.5 c6 b5:1 g5  d5:1 g5:.5 b5 d6:2 "
      "c6:1 b5:.5 a5 e5:1 a5  b5:1 a5:.5 g5 e5:2  c6:.5 b5 a5 g5 a5:1 e5  d5:.5 e5 f#5 a5 c6:1 a5";
  score.play(flute, tune, {.volume = 0.32, .pan = 0.1, .echo = 0.3});
  score.play(strings, middle, {.volume = 0.2, .bar = 8, .pan = -0.1, .echo = 0.35});
  score.play(flute, middle, {.volume = 0.2, .bar = 8, .pan = 0.2, .echo = 0.3});
  score.play(flute, tune, {.volume = 0.32, .bar = 16, .pan = 0.1, .echo = 0.3});
  score.play(glass, tune, {.volume = 0.24, .bar = 16, .pan = 0.45, .echo = 0.4, .shift = 12});
  score.play(strings, "b4:2 a4:1 g4 g4:2 e4 d5:2 b4 f#4:2 a4 e4:2 g4 g4:2 e4 c5:2 a4 b4:3 -:1",
             {.volume = 0.16, .bar = 16, .pan = -0.35, .echo = 0.35});

  const auto kick = [] { return drum(150, 52, 0.16, 0.15); };
  const auto brush = [] { return hiss(2600, 0.09); };
  const auto shaker = [] { return hiss(6500, 0.035); };
  score.beat(kick, "x.......x..o....", {.volume = 0.4, .from = 0, .to = 24});
  score.beat(shaker, "o.x.o.x.o.x.o.xo", {.volume = 0.11, .from = 0, .to = 24, .pan = 0.4});
  score.beat(brush, "....x.......x...", {.volume = 0.16, .from = 4, .to = 16, .pan = -0.1});
  score.beat(snare, "....x.......x..o", {.volume = 0.3, .from = 16, .to = 24, .pan = -0.1});
  return score.finish(0.135, 0.78);
}

// See Score::play() for the notation.
Stereo composeBoss() {
  Score score(144, 32);
  const std::string a =
      "d3+f3+a3 d3+f3+a3 bb2+d3+f3 c3+e3+g3 d3+f3+a3 g2+bb2+d3 bb2+d3+f3 a2+c#3+e3 ";
  const std::string b =
      "f2+a2+c3 c3+e3+g3 g2+bb2+d3 d3+f3+a3 bb2+d3+f3 f2+a2+c3 g2+bb2+d3 a2+c#3+e3 ";
  const std::string c =
      "d3+f3+a3 d3+f3+a3 bb2+d3+f3 c3+e3+g3 d3+f3+a3 g2+bb2+d3 eb3+g3+bb3 a2+c#3+e3 ";
  const auto chords = wordsOf("d3+f3+a3 d3+f3+a3 bb2+d3+f3 a2+c#3+e3 " + a + b + c +
                              "d3+f3+a3 bb2+d3+f3 g2+bb2+d3 a2+c#3+e3");
  for (int bar = 0; bar < int(chords.size()); ++bar) {
    const std::string& chord = chords[std::size_t(bar)];
    const std::string root = rootOf(chord);
    const char* order = bar % 2 ? "00200120" : "00100210";
    score.play(shortStrings, broken(chord, order, "0.5"),
               {.volume = 0.26, .bar = bar, .pan = -0.25, .echo = 0.2, .legato = 0.6});
    score.play(shortStrings, broken(chord, "0020010200200121", "0.25"),
               {.volume = 0.26, .bar = bar, .pan = 0.35, .echo = 0.2, .shift = 12, .legato = 0.6});
    const bool isHigh = root.back() > '2';  // play all roots in the same octave
    score.play(bass,
               root + ":.5 " + root + ":.5 -:.5 " + root + ":.5 " + root + ":.5 -:.5 " + root +
                   ":.5 " + root + ":.5",
               {.volume = 0.27, .bar = bar, .echo = 0.05, .shift = isHigh ? -12 : 0});
    if (bar >= 12)
      score.play(choir, chord + ":4",
                 {.volume = 0.075, .bar = bar, .echo = 0.5, .shift = 12, .legato = 1});
  }

  const std::string fight =
      "d4:1.5 e4:.5 f4:1 a4  d5:2 c5:1 a4  bb4:1.5 a4:.5 g4:1 f4  e4:1 g4 c5:2 "
      "d5:1.5 c5:.5 a4:1 f4  g4:1 bb4 d5:2 ";
  const std::string home = "f5:1.5 e5:.5 d5:1 bb4  a4:1 c#5 e5:2";
  score.play(brass, fight + home, {.volume = 0.38, .bar = 4, .pan = 0.1, .echo = 0.3});
  score.play(strings,
             "a4:1 c5 f5:2  e5:1.5 d5:.5 c5:2  bb4:1 d5 g5:1.5 f5:.5  f5:1 e5 d5:2 "
             "d5:1 f5 bb5:2  a5:1.5 g5:.5 f5:1 c5  d5:1 g5 bb5 a5:.5 g5  a5:2 g5:.5 f5 e5 c#5",
             {.volume = 0.34, .bar = 12, .pan = 0.1, .echo = 0.4});
  score.play(brass, fight + "g5:1.5 f5:.5 eb5:1 bb4  c#5:1 e5 a5:2",
             {.volume = 0.36, .bar = 20, .pan = 0.1, .echo = 0.3});
  score.play(strings, fight + "g5:1.5 f5:.5 eb5:1 bb4  c#5:1 e5 a5:2",
             {.volume = 0.2, .bar = 20, .pan = -0.1, .echo = 0.4, .shift = 12});
  const std::string stabs =
      "d5:1 -:.5 d5 f5:1 e5  d5:1 -:.5 d5 f5:1 g5  bb5:1.5 a5:.5 g5:1 d5  e5:1 c#5 a4:2";
  score.play(brass, stabs, {.volume = 0.38, .bar = 28, .pan = 0.1, .echo = 0.3});
  score.play(brass, stabs, {.volume = 0.24, .bar = 28, .pan = -0.2, .echo = 0.3, .shift = -12});

  const auto big = [] { return drum(130, 46, 0.34, 0.35); };
  const auto small = [] { return drum(230, 110, 0.16, 0.25); };
  score.beat(big, "x.....x...x.....", {.volume = 0.55, .from = 0, .to = 28});
  score.beat(small, "....x..o....x.oo", {.volume = 0.28, .from = 0, .to = 28, .pan = -0.3});
  score.beat([] { return hiss(7000, 0.04); }, "o.x.o.x.o.x.o.x.",
             {.volume = 0.1, .from = 4, .to = 32, .pan = 0.35});
  score.beat(snare, "....x.......x...", {.volume = 0.42, .from = 4, .to = 28, .pan = 0.05});
  score.beat(big, "x..x..x...x.x.x.", {.volume = 0.5, .from = 28, .to = 31});
  score.beat(big, "x.x.x.x.xxxxxxxx", {.volume = 0.45, .from = 31, .to = 32});
  score.beat(snare, "....x.......x.oo", {.volume = 0.42, .from = 28, .to = 31});
  score.beat(snare, "o.o.o.o.ooooxxxx", {.volume = 0.36, .from = 31, .to = 32});
  score.beat([] { return hiss(4200, 0.9); }, "x",
             {.volume = 0.22, .from = 4, .to = 5, .pan = 0.2, .echo = 0.4});
  score.beat([] { return hiss(4200, 0.9); }, "x",
             {.volume = 0.22, .from = 12, .to = 13, .pan = -0.2, .echo = 0.4});
  score.beat([] { return hiss(4200, 0.9); }, "x",
             {.volume = 0.22, .from = 20, .to = 21, .pan = 0.2, .echo = 0.4});
  return score.finish(0.14, 0.8);
}

// -- effects --------------------------------------------------------------------------------------

// Noise that glides from one frequency to another. It swells and fades.
Wave whoosh(double seconds, double from, double to, double resonance = 2) {
  Filter filter;
  return tone(seconds, [&](double t) {
    const double progress = t / seconds;
    const double frequency = from * std::pow(to / from, progress);
    const double skewed = std::pow(progress, 0.7);  // the noise is loudest after 37 % of the time
    const double swell = std::pow(std::sin(std::numbers::pi * skewed), 2);
    return filter(noise(), frequency, resonance, Pass::band) * swell;
  });
}

// A tone that glides from one frequency to another while it fades. `roughness` is the share of a
// sawtooth wave in it.
Wave glide(double seconds, double from, double to, double roughness = 0) {
  double phase = 0;
  Saw edge;
  return tone(seconds, [&](double t) {
    const double progress = t / seconds;
    const double frequency = from * std::pow(to / from, progress);
    phase += frequency / rate;
    const double out = std::sin(tau * phase) * (1 - roughness) + roughness * edge(frequency);
    const double fading = std::pow(1 - progress, 0.8);
    return out * softStart(t, 200) * fading;
  });
}

// The wooden lid of a chest that is opened slowly.
Wave creak() {
  constexpr double seconds = 0.55;
  Filter wood;
  Saw edge;
  return tone(seconds, [&](double t) {
    // The lid moves in short jerks, which follow each other faster and faster, but unevenly.
    const double jerksPerSecond = 34 + 50 * t + 10 * std::sin(t * 40);
    const double jerk = std::pow(std::max(0.0, edge(jerksPerSecond)), 12);

    const double woodFrequency = 900 + 700 * t;  // rises while the lid opens
    const double swell = std::sin(std::numbers::pi * t / seconds);
    return wood(jerk, woodFrequency, 4, Pass::band) * swell;
  });
}

// Burning wood, which crackles at random moments.
Wave crackle() {
  constexpr double seconds = 0.9;
  Filter filter;
  return tone(seconds, [&](double t) {
    const bool cracks = noise() > 0.996;
    const double crack = cracks ? noise() * 9 : 0;
    return filter(crack, 2600, 2, Pass::band) * (1 - t / seconds);
  });
}

// An electric buzz, whose volume jumps at random moments.
Wave sparks() {
  constexpr double seconds = 0.6;
  Filter filter;
  Saw edge;
  double volume = 1;
  return tone(seconds, [&](double t) {
    const bool jumps = noise() > 0.998;
    if (jumps) volume = std::fabs(noise());

    const double unsteadyFrequency = 95 + 30 * noise();
    const double buzz = edge(unsteadyFrequency) * volume;
    const double rustle = noise() * 0.4 * volume;
    const double fading = 1 - t / seconds;
    return filter(buzz + rustle, 1600, 1, Pass::high) * fading;
  });
}

// A rising tone that wobbles faster and faster.
Wave wobble() {
  constexpr double seconds = 0.8;
  double phase = 0;
  return tone(seconds, [&](double t) {
    const double frequency = 300 + 700 * t + 240 * std::sin(tau * (7 + 14 * t) * t);
    phase += frequency / rate;
    const double swell = std::sin(std::numbers::pi * t / seconds);
    return std::sin(tau * phase) * swell;
  });
}

// How several notes are played one after the other.
struct Run {
  double start;  // seconds
  double gap;    // seconds from one note to the next
  double volume;
  double length = 0.2;  // seconds for which each note is held
  double echo = 0.25;
};

class Effect {
 public:
  explicit Effect(double seconds) : mix_(seconds, Mix::Kind::once) {}

  Effect& add(const Wave& wave, const Placement& placement) {
    mix_.add(wave, placement);
    return *this;
  }

  Effect& run(const Instrument& instrument, const std::string& chords, const Run& run) {
    int i = 0;
    for (const std::string& chord : wordsOf(chords)) {
      const double start = run.start + run.gap * i;
      for (const std::string& note : notesOf(chord)) {
        const Wave sound = instrument(pitch(keyOf(note)), run.length);
        mix_.add(sound, {.start = start, .volume = run.volume, .echo = run.echo});
      }
      ++i;
    }
    return *this;
  }

  Stereo finish(double loudness) const {
    Stereo out = mix_.finish(loudness, 0.7);
    fadeOut(out.left);
    fadeOut(out.right);
    return out;
  }

 private:
  // An abrupt end would cause a click.
  static void fadeOut(Wave& wave) {
    const std::size_t samples = std::size_t(rate * 0.03);
    for (std::size_t i = 0; i < samples; ++i)
      wave[wave.size() - 1 - i] *= double(i) / double(samples);
  }

  Mix mix_;
};

Wave thump(double low) { return drum(170, low, 0.2, 0.4); }

// Creates all sound effects, and writes them into this folder.
void writeEffects(const std::string& folder) {
  const auto make = [&](const std::string& name, double seconds, double loudness,
                        const std::function<void(Effect&)>& fill) {
    Effect effect(seconds);
    fill(effect);
    writeMono(folder + "/" + name + ".wav", effect.finish(loudness));
  };

  make("click", 0.16, 0.13, [&](Effect& e) {
    e.run(marimba, "g5 d6", {.start = 0, .gap = 0.022, .volume = 0.6})
        .add(hiss(3000, 0.012), {.start = 0, .volume = 0.35, .echo = 0.02});
  });
  make("purchase", 1.1, 0.13, [&](Effect& e) {
    e.add(hiss(4500, 0.03), {.start = 0, .volume = 0.4})
        .add(thump(120), {.start = 0, .volume = 0.25})
        .run(bell, "b5 e6", {.start = 0.06, .gap = 0.09, .volume = 0.6});
    e.run(glass, "e7 b6 g#7 e7 b7", {.start = 0.2, .gap = 0.045, .volume = 0.18});
  });
  make("chest_opening", 1.9, 0.13, [&](Effect& e) {
    e.add(creak(), {.start = 0, .volume = 1.6});
    e.add(thump(90), {.start = 0.52, .volume = 0.5})
        .run(harp, "g4 b4 d5 g5 b5 d6 g6", {.start = 0.6, .gap = 0.06, .volume = 0.5})
        .run(bell, "g6 d7", {.start = 1.04, .gap = 0.1, .volume = 0.3});
  });
  make("crystal_opening", 2.0, 0.13, [&](Effect& e) {
    e.run(glass, "e6 g6 b6 e6 g6 c7 e7 g6 c7 e7 g7", {.start = 0, .gap = 0.055, .volume = 0.2})
        .add(whoosh(0.75, 600, 6000), {.start = 0, .volume = 0.5});
    e.add(hiss(5000, 0.3), {.start = 0.7, .volume = 0.5})
        .run(bell, "c6+e6+g6 c7", {.start = 0.7, .gap = 0.16, .volume = 0.35})
        .run(glass, "g7 e7 c7 g6", {.start = 0.86, .gap = 0.08, .volume = 0.16});
  });
  make("level_up", 1.7, 0.13, [&](Effect& e) {
    e.run(glass, "c5 e5 g5 c6", {.start = 0, .gap = 0.08, .volume = 0.4})
        .run(brass, "c4+e4+g4+c5", {.start = 0.34, .gap = 0.1, .volume = 0.26, .length = 0.7})
        .run(bell, "e6 g6 c7", {.start = 0.36, .gap = 0.1, .volume = 0.24});
  });
  make("hero_training", 1.5, 0.13, [&](Effect& e) {
    for (int i = 0; i < 3; ++i)
      e.add(whoosh(0.14, 700, 2400), {.start = i * 0.22, .volume = 0.5})
          .add(thump(70 + 14 * i), {.start = 0.1 + i * 0.22, .volume = 0.6});
    e.run(marimba, "g4 b4 d5", {.start = 0.1, .gap = 0.22, .volume = 0.4})
        .run(bell, "g5+d6 g6", {.start = 0.76, .gap = 0.1, .volume = 0.4});
  });
  make("hero_fusion", 2.3, 0.13, [&](Effect& e) {
    e.add(whoosh(1.0, 200, 5000), {.start = 0, .volume = 0.8})
        .add(glide(1.0, 180, 1400), {.start = 0, .volume = 0.16, .echo = 0.3});
    e.run(glass, "d5 f#5 a5 d6 f#6 a6 d7", {.start = 0.15, .gap = 0.115, .volume = 0.18})
        .add(thump(40), {.start = 1.0, .volume = 0.9})
        .add(hiss(3000, 0.4), {.start = 1.0, .volume = 0.4});
    e.run(choir, "d4+a4+d5+f#5", {.start = 1.0, .gap = 0.1, .volume = 0.3, .length = 0.7})
        .run(bell, "d6 a6 d7", {.start = 1.04, .gap = 0.1, .volume = 0.3});
  });
  make("equip_item", 0.7, 0.12, [&](Effect& e) {
    e.add(hiss(2200, 0.05, Pass::band), {.start = 0, .volume = 0.7})
        .run(chime({{1, 1}, {1.51, 0.8}, {2.63, 0.6}, {4.1, 0.4}}, 0.28), "a5 e6",
             {.start = 0.06, .gap = 0.07, .volume = 0.4})
        .add(thump(110), {.start = 0.06, .volume = 0.35});
  });
  const char* stars[] = {"c6 g6", "e6 b6", "g6 c7 e7 g7"};
  for (int i = 0; i < 3; ++i) {
    make("victory_" + std::to_string(i + 1) + "_star", 1.0 + 0.2 * i, 0.12, [&](Effect& e) {
      e.add(whoosh(0.12, 900, 3500), {.start = 0, .volume = 0.4})
          .add(thump(90), {.start = 0.1, .volume = 0.3})
          .run(bell, stars[i], {.start = 0.1, .gap = 0.07, .volume = 0.5});
    });
  }
  make("battle_victory", 3.6, 0.14, [&](Effect& e) {
    const auto tutti = [&](const std::string& notes, double at, double length) {
      e.run(brass, notes, {.start = at, .gap = 0.1, .volume = 0.28, .length = length, .echo = 0.3})
          .run(strings, notes,
               {.start = at, .gap = 0.1, .volume = 0.12, .length = length, .echo = 0.3});
    };
    tutti("g3+d4+g4+b4", 0, 0.13);
    tutti("g3+d4+g4+b4", 0.2, 0.13);
    tutti("g3+d4+g4+b4", 0.4, 0.13);
    tutti("c4+e4+g4+c5", 0.6, 0.5);
    tutti("a3+d4+f#4+d5", 1.15, 0.32);
    tutti("g3+d4+g4+b4+g5", 1.55, 1.3);
    e.run(bell, "g5 b5 d6 g6", {.start = 1.58, .gap = 0.09, .volume = 0.22})
        .add(hiss(4200, 0.8), {.start = 1.55, .volume = 0.3});
    for (double at : {0.0, 0.2, 0.4, 0.6, 1.15, 1.55})
      e.add(thump(60), {.start = at, .volume = 0.4});
  });
  make("battle_defeat", 3.2, 0.12, [&](Effect& e) {
    e.run(strings, "d4+f4+a4", {.start = 0, .gap = 0.1, .volume = 0.26, .length = 0.6})
        .run(strings, "c4+eb4+ab4", {.start = 0.65, .gap = 0.1, .volume = 0.26, .length = 0.6});
    e.run(strings, "g3+bb3+d4+g4", {.start = 1.3, .gap = 0.1, .volume = 0.26, .length = 1.2})
        .run(flute, "a5", {.start = 0, .gap = 0.1, .volume = 0.22, .length = 0.6})
        .run(flute, "ab5", {.start = 0.65, .gap = 0.1, .volume = 0.22, .length = 0.6});
    e.run(flute, "g5", {.start = 1.3, .gap = 0.1, .volume = 0.22, .length = 1.1})
        .add(thump(42), {.start = 1.3, .volume = 0.5});
  });
  make("hit", 0.4, 0.14, [&](Effect& e) {
    e.add(thump(60), {.start = 0, .volume = 1})
        .add(hiss(1200, 0.07, Pass::band), {.start = 0, .volume = 0.9, .echo = 0.05});
  });
  make("heal", 1.3, 0.12, [&](Effect& e) {
    e.run(harp, "f4 a4 c5 f5 a5 c6", {.start = 0, .gap = 0.07, .volume = 0.5})
        .run(flute, "c6", {.start = 0.3, .gap = 0.1, .volume = 0.14, .length = 0.4})
        .run(glass, "f6 c7", {.start = 0.44, .gap = 0.12, .volume = 0.25});
  });
  make("magic", 1.1, 0.12, [&](Effect& e) {
    e.add(whoosh(0.5, 500, 4200), {.start = 0, .volume = 0.5})
        .run(glass, "d6 a6 e6 b6 f#6 d7 a7", {.start = 0.04, .gap = 0.06, .volume = 0.3})
        .add(glide(0.45, 400, 1500), {.start = 0, .volume = 0.14});
  });
  make("error", 0.5, 0.12, [&](Effect& e) {
    e.run(bowed({.attack = 0.005, .release = 0.05, .brightness = 3, .detuning = 0.002}),
          "e3+bb3 d3+ab3", {.start = 0, .gap = 0.15, .volume = 0.5, .length = 0.1});
  });
  make("slash", 0.5, 0.13, [&](Effect& e) {
    e.add(whoosh(0.22, 1200, 5200, 3), {.start = 0, .volume = 1.2})
        .run(chime({{1, 1}, {2.4, 0.7}, {3.9, 0.5}}, 0.2), "e7",
             {.start = 0.1, .gap = 0.1, .volume = 0.18})
        .add(thump(110), {.start = 0.13, .volume = 0.3});
  });
  make("fire", 1.1, 0.13, [&](Effect& e) {
    e.add(whoosh(0.9, 900, 260, 0.9), {.start = 0, .volume = 1})
        .add(thump(44), {.start = 0.05, .volume = 0.7})
        .add(crackle(), {.start = 0.1, .volume = 1.2});
  });
  make("water", 1.1, 0.12, [&](Effect& e) {
    e.add(whoosh(0.9, 400, 1800, 1), {.start = 0, .volume = 0.9});
    for (int i = 0; i < 9; ++i)
      e.add(glide(0.07, 420 + 90 * (i * 5 % 7), 900 + 150 * (i * 3 % 5)),
            {.start = 0.15 + i * 0.075, .volume = 0.3});
  });
  make("electric", 0.8, 0.12, [&](Effect& e) {
    e.add(sparks(), {.start = 0, .volume = 0.9}).add(thump(80), {.start = 0, .volume = 0.5});
  });
  make("nature", 0.9, 0.12, [&](Effect& e) {
    e.add(whoosh(0.4, 2600, 700, 2), {.start = 0, .volume = 0.8})
        .run(marimba, "e4 g4 b4 e5", {.start = 0.05, .gap = 0.07, .volume = 0.5})
        .add(hiss(3800, 0.12), {.start = 0.28, .volume = 0.35});
  });
  make("shadow", 1.2, 0.13, [&](Effect& e) {
    e.add(glide(0.9, 240, 58, 0.4), {.start = 0, .volume = 0.6, .echo = 0.4})
        .add(whoosh(0.9, 1500, 200), {.start = 0, .volume = 0.7})
        .run(choir, "c4+gb4", {.start = 0, .gap = 0.1, .volume = 0.3, .length = 0.4});
  });
  make("gear", 0.8, 0.12, [&](Effect& e) {
    for (int i = 0; i < 7; ++i)
      e.add(hiss(2400 + 300 * (i % 2), 0.018, Pass::band), {.start = i * 0.055, .volume = 0.9})
          .add(drum(420, 300, 0.03, 0.3), {.start = i * 0.055, .volume = 0.3});
    e.run(chime({{1, 1}, {1.47, 0.8}, {2.9, 0.5}}, 0.35), "d5",
          {.start = 0.4, .gap = 0.1, .volume = 0.5})
        .add(thump(90), {.start = 0.4, .volume = 0.5});
  });
  make("warp", 1.0, 0.12, [&](Effect& e) {
    e.add(wobble(), {.start = 0, .volume = 0.5, .echo = 0.4})
        .add(whoosh(0.8, 300, 3000), {.start = 0, .volume = 0.5});
  });
  make("shield", 0.9, 0.12, [&](Effect& e) {
    e.run(chime({{1, 1}, {1.5, 0.6}, {2.67, 0.4}}, 0.6), "d4 a4",
          {.start = 0, .gap = 0.04, .volume = 0.5})
        .add(thump(70), {.start = 0, .volume = 0.5})
        .run(glass, "d6", {.start = 0.06, .gap = 0.1, .volume = 0.25});
  });
  make("buff", 0.9, 0.12, [&](Effect& e) {
    e.add(glide(0.4, 300, 900), {.start = 0, .volume = 0.2})
        .run(glass, "d5 f#5 a5 d6", {.start = 0, .gap = 0.08, .volume = 0.4})
        .run(bell, "a6", {.start = 0.32, .gap = 0.1, .volume = 0.2});
  });
  make("debuff", 0.9, 0.12, [&](Effect& e) {
    e.add(glide(0.5, 700, 190, 0.15), {.start = 0, .volume = 0.3})
        .run(glass, "bb5 gb5 eb5 c5", {.start = 0, .gap = 0.09, .volume = 0.35});
  });
  make("poison", 1.0, 0.12, [&](Effect& e) {
    for (int i = 0; i < 8; ++i)
      e.add(glide(0.09, 130 + 40 * (i * 3 % 5), 380 + 60 * (i * 5 % 4)),
            {.start = i * 0.085, .volume = 0.5});
    e.add(hiss(3400, 0.35), {.start = 0.1, .volume = 0.25});
  });
}

}  // namespace

int main(int count, char** arguments) try {
  if (count != 2) {
    std::fprintf(stderr, "Usage: %s FOLDER, which contains the folders music and sound\n",
                 arguments[0]);
    return 1;
  }

  const std::string folder = arguments[1];
  writeStereo(folder + "/music/Menu.wav", composeMenu());
  writeStereo(folder + "/music/Theme.wav", composeTheme());
  writeStereo(folder + "/music/Boss.wav", composeBoss());
  writeEffects(folder + "/sound");
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
