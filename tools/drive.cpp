#include <iostream>
#include <sstream>

#include "tools/Driver.h"

// Plays the game by commands from standard input, one a line, and answers each with a line:
//
//   wait MS | click NAME | click X Y | drag X Y X Y | wheel X Y DELTA | type TEXT | key NAME
//   tree [NAME] | shot FILE.png | size W H | server …
//
// The commands of `server` are those of localserver. The first command that fails ends the program
// with 1.

static std::string rest(std::istream& words) {
  std::string text;
  std::getline(words >> std::ws, text);
  return text;
}

static std::string run(Driver& game, const std::string& line) {
  std::istringstream words(line);
  std::string command;
  words >> command;
  double a = 0, b = 0, c = 0, d = 0;
  if (command == "wait" && words >> a) {
    game.wait(a);
  } else if (command == "click") {
    const std::string where = rest(words);
    std::istringstream numbers(where);
    if (numbers >> a >> b)
      game.click(Point{a, b});
    else
      game.click(where);
  } else if (command == "drag" && words >> a >> b >> c >> d) {
    game.drag({a, b}, {c, d});
  } else if (command == "wheel" && words >> a >> b >> c) {
    game.wheel({a, b}, c);
  } else if (command == "type") {
    game.type(rest(words));
  } else if (command == "key") {
    game.key(rest(words));
  } else if (command == "size" && words >> a >> b) {
    game.setSize(static_cast<int>(a), static_cast<int>(b));
  } else if (command == "shot") {
    game.shot(rest(words));
  } else if (command == "tree") {
    return game.tree(rest(words)) + "ok";
  } else if (command == "server") {
    const std::string answer = game.server().control(rest(words));
    if (answer != "ok") throw std::runtime_error(answer);
  } else {
    throw std::runtime_error("unknown command: " + line);
  }
  return "ok";
}

int main(int count, char** arguments) {
  try {
    Driver game(count > 2 ? std::stoi(arguments[1]) : 800,
                count > 2 ? std::stoi(arguments[2]) : 480);
    for (std::string line; std::getline(std::cin, line);) {
      if (line.empty() || line.front() == '#') continue;
      std::cout << run(game, line) << std::endl;
    }
    return 0;
  } catch (const std::exception& error) {
    std::cout << "failed: " << error.what() << std::endl;
    return 1;
  }
}
