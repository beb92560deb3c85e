#include "ui/support/RevampedSupportFAQWindow.h"

#include "model/app/AppInfo.h"
#include "model/lang/LangBook.h"
#include "model/utility/Conversions.h"
#include "model/xml/XMLReader.h"
#include "runtime/art/Art.h"
#include "runtime/net/WebRequest.h"
#include "ui/dialog/DialogManager.h"
#include "ui/dialog/Waiting.h"
#include "ui/support/RevampedSupportTicketWindow.h"
#include "ui/utility/Captions.h"
#include "ui/utility/RowList.h"

namespace {

constexpr int NONE = -1;
constexpr double MARGIN = 10, GAP = 5;  // space below the text of a tile and between tiles

// Increases the height of a field to fit its text. Returns the difference.
double fitHeight(TextField& field) {
  const double before = field.height();
  field.setHeight(std::max(field.textHeight(), before));
  return field.height() - before;
}

// A question, with its answer if it is selected. Dispatches `select` when it is clicked.
class SupportFAQTile : public GameSprite {
 public:
  SupportFAQTile(const pugi::xml_node& faq, bool selected) {
    Art::fill(*this, "SupportFAQTile");
    auto& question = child<TextField>("questionTxt");
    question.setText(faq.child_value("question"));
    question.mouseEnabled = false;
    Sprite& answer = child<Sprite>("answer");
    answer.setY(fitHeight(question));

    const DisplayObject* lowest = &question;
    if (selected) {
      showAnswer(answer, faq);
      lowest = &answer;
    } else {
      answer.detach();
    }
    child("bg").setHeight(lowest->bounds(this).bottom() + MARGIN);

    handCursor = true;
    Util::addPressFeedback(this, {.over = 25, .scale = 1});
    on(event::click, this, [this] { dispatch(event::select); });
  }

 private:
  void showAnswer(Sprite& answer, const pugi::xml_node& faq) {
    auto& text = answer.child<TextField>("answerTxt");
    text.setHtmlText(XMLReader::content(faq.child("answer")));
    text.mouseEnabled = false;

    auto& link = answer.child<TextField>("linkTxt");
    link.setY(link.y() + fitHeight(text));
    const std::string_view form = faq.child_value("form");
    const int type = form.empty() ? NONE : toInt(form);
    if (type < 0)
      link.detach();
    else
      linkToForm(link, type);
  }

  // Makes the text open the form for a type of support ticket.
  void linkToForm(TextField& link, int type) {
    TextFormat underlined = link.format();
    underlined.underline = true;
    link.setFormat(underlined);
    link.setText(SupportTicketWindowContent::getTypeName(type));
    link.mouseEnabled = true;
    link.frame = Rect().grown(8);
    link.on(event::click, this, [this, type](Event& click) {
      click.stop();  // otherwise the click would also close the answer
      DialogManager::showDialog(make<RevampedSupportTicketWindow>(type),
                                getParentClass<BasicWindow>());
    });
  }
};

class SupportFAQWindow : public GameSprite {
 public:
  SupportFAQWindow() {
    Art::fill(*this, "SupportFAQWindow");
    list_ = &RowList::in(child("placeholderList"), {.padding = GAP});
    WebRequest::get(Util::cacheBreak(AppInfo::getSupportFAQURL()), nullptr,
                    behindLoading<const WebReply>(this, [this](auto& reply) { onLoaded(reply); }),
                    {.service = true});
  }

 private:
  void onLoaded(const WebReply& reply) {
    list_->setEmptyText("There are no questions to show.");
    if (readFile(reply))
      createTiles(NONE);
    else
      DialogManager::showError(LangBook::lookupString("error", "faq_error"));
  }

  // Returns false if the file is missing, damaged or too long.
  bool readFile(const WebReply& reply) {
    constexpr std::size_t maxTiles = 500;  // limits the number of display objects
    if (!reply.ok() || !file_.load_buffer(reply.body.data(), reply.body.size())) return false;
    return file_.select_nodes("/*/topic | /*/topic/faq").size() <= maxTiles;
  }

  struct Row {
    Ref<Sprite> tile;
    double gap = GAP;  // below the tile
  };

  // `open` is the index of the question whose answer is shown, or NONE.
  void createTiles(int open) {
    std::vector<Row> rows;
    for (const pugi::xml_node& topic : file_.document_element().children("topic"))
      addTopic(rows, topic, open);

    list_->refill(
        static_cast<int>(rows.size()), [rows](int index) { return rows[index].tile; },
        [&](int index) { return rows[index].tile->height() + rows[index].gap; });
    if (open != NONE) list_->reveal(open);
  }

  void addTopic(std::vector<Row>& rows, const pugi::xml_node& topic, int open) {
    const Ref<Sprite> heading = Art::create("SupportFAQTopicTile");
    Util::setFittedText(heading->child<TextField>("nameTxt"), topic.attribute("name").value());
    rows.push_back({heading});

    for (const pugi::xml_node& faq : topic.children("faq")) {
      const int index = static_cast<int>(rows.size());
      const bool isOpen = index == open;
      const auto tile = make<SupportFAQTile>(faq, isOpen);
      tile->on(event::select, this, [=, this] { createTiles(isOpen ? NONE : index); });
      rows.push_back({tile});
    }

    // Leave space before the next topic.
    rows.push_back({make<Sprite>(), heading->height()});
  }

  pugi::xml_document file_;
  RowList* list_;
};

}  // namespace

RevampedSupportFAQWindow::RevampedSupportFAQWindow() : BasicWindow({.title = "FAQ"}) {
  setContent(make<SupportFAQWindow>());
}
