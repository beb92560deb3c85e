#pragma once

#include <string>
#include <string_view>

class TextField;
struct InboxMessageData;

namespace MailTexts {

// Like Util::writeLine, but for HTML.
void writeHtmlLine(TextField& field, std::string_view html);

// Returns the age of a message, such as "3 Days". Empty if the date is unknown.
std::string age(const InboxMessageData& message);

}  // namespace MailTexts
