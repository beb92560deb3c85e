#pragma once

#include <string>
#include <string_view>

class TextField;
struct InboxMessageData;

namespace MailTexts {

// Keep what others have written to one line of the field, in its size. What is longer ends in dots.
void writeLine(TextField& field, std::string_view text);
void writeHtmlLine(TextField& field, std::string_view html);

std::string age(const InboxMessageData& message);  // 3 Days; empty without a date

}  // namespace MailTexts
