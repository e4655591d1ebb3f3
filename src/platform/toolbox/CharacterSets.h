// Character sets of 256 that the conversion library lacks, each as what differs from a set that it resembles.
#pragma once
#include <cstdint>

namespace qz {
struct CharacterRun {
  uint8_t first;               // the byte of the first character; the next ones follow
  const char16_t* characters;  // null ends the runs; U+FFFD is no character
};

struct CharacterDifferences {
  uint16_t code, like;
  const char* name;  // on the Internet
  CharacterRun runs[16];
};

constexpr CharacterDifferences kCharacterDifferences[] = {
    {4,
     0,
     "x-mac-arabic",
     {{0x81, u"\u00A0"},
      {0x8B, u"ں«"},
      {0x93, u"…"},
      {0x98, u"»"},
      {0x9B, u"÷"},
      // Punctuation that is written from the right has places of its own.
      {0xA0, u" !\"#$٪&'()*+،-./"},
      {0xB0, u"٠١٢٣٤٥٦٧٨٩:؛<=>؟"},
      {0xC0, u"❊ءآأؤإئابةتثجحخد"},
      {0xD0, u"ذرزسشصضطظعغ[\\]^_"},
      {0xE0, u"ـفقكلمنهوىي\u064B\u064C\u064D\u064E\u064F"},
      {0xF0, u"\u0650\u0651\u0652پٹچەڤگڈڑ{|}ژے"}}},
    {31, 4, "x-mac-farsi", {{0xB0, u"۰۱۲۳۴۵۶۷۸۹"}}},
    {5,
     0,
     "x-mac-hebrew",
     {{0x81, u"\uFB1F"},
      {0xA0, u" !\"#$%₪')(*+,-./"},
      {0xB0, u"0123456789:;<=>?"},
      {0xC0, u"\uFFFD„\uF89B\uF89C\uF89D\uF89E\u05BC\uFB4B\uFB35"},
      {0xCB, u"\u05B8\u05B7\u05B5\u05B6\u05B4"},
      {0xD6, u"\uFB2A\uFB2B\u05BF\u05B0\u05B2\u05B1\u05BB\u05B9\u05C7\u05B3"},
      {0xE0, u"אבגדהוזחטיךכלםמן"},
      {0xF0, u"נסעףפץצקרשת}]{[|"}}},
    {21,
     0x600,
     "x-mac-thai",
     // Marks above a letter have up to four heights. The ones from 0xE7 on are written.
     {{0x80, u"«»…\u0E48\u0E49\u0E4A\u0E4B\u0E4C\u0E48\u0E49\u0E4A\u0E4B\u0E4C“”\u0E4D"},
      {0x91, u"•\u0E31\u0E47\u0E34\u0E35\u0E36\u0E37\u0E48\u0E49\u0E4A\u0E4B\u0E4C‘’"},
      {0xA0, u"\u00A0กขฃคฅฆงจฉชซฌญฎฏ"},
      {0xB0, u"ฐฑฒณดตถทธนบปผฝพฟ"},
      {0xC0, u"ภมยรฤลฦวศษสหฬอฮฯ"},
      {0xD0, u"ะ\u0E31าำ\u0E34\u0E35\u0E36\u0E37\u0E38\u0E39\u0E3A\u2060\u200B–—฿"},
      {0xE0, u"เแโใไๅๆ\u0E47\u0E48\u0E49\u0E4A\u0E4B\u0E4C\u0E4D™๏"},
      {0xF0, u"๐๑๒๓๔๕๖๗๘๙®©"}}},
    {33,
     0x600,
     "x-mac-symbol",
     {{0x22, u"∀#∃%&∍()∗+,−"},
      {0x40, u"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟ"},
      {0x50, u"ΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"},
      {0x60, u"\uF8E5αβχδεφγηιϕκλμνο"},
      {0x70, u"πθρστυϖωξψζ{|}∼"},
      {0xA0, u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓"},
      {0xB0, u"°±″≥×∝∂•÷≠≡≈…\uF8E6⎯↵"},
      {0xC0, u"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉"},
      {0xD0, u"∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"},
      {0xE0, u"⋄\u3008®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪"},
      {0xF0, u"\uF8FF\u3009∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭"}}},
    {34,
     0x600,
     "x-mac-dingbats",
     {{0x21, u"✁✂✃✄☎✆✇✈✉☛☞✌✍✎✏"},
      {0x30, u"✐✑✒✓✔✕✖✗✘✙✚✛✜✝✞✟"},
      {0x40, u"✠✡✢✣✤✥✦✧★✩✪✫✬✭✮✯"},
      {0x50, u"✰✱✲✳✴✵✶✷✸✹✺✻✼✽✾✿"},
      {0x60, u"❀❁❂❃❄❅❆❇❈❉❊❋●❍■❏"},
      {0x70, u"❐❑❒▲▼◆❖◗❘❙❚❛❜❝❞"},
      {0x80, u"❨❩❪❫❬❭❮❯❰❱❲❳❴❵"},
      {0xA1, u"❡❢❣❤❥❦❧♣♦♥♠①②③④"},
      {0xB0, u"⑤⑥⑦⑧⑨⑩❶❷❸❹❺❻❼❽❾❿"},
      {0xC0, u"➀➁➂➃➄➅➆➇➈➉➊➋➌➍➎➏"},
      {0xD0, u"➐➑➒➓➔→↔↕➘➙➚➛➜➝➞➟"},
      {0xE0, u"➠➡➢➣➤➥➦➧➨➩➪➫➬➭➮➯"},
      {0xF1, u"➱➲➳➴➵➶➷➸➹➺➻➼➽➾"}}},
    {36,
     0,
     "x-mac-croatian",
     {{0xA9, u"Š"},
      {0xAE, u"Ž"},
      {0xB4, u"∆"},
      {0xB9, u"š"},
      {0xBE, u"ž"},
      {0xC6, u"Ć«Č"},
      {0xD0, u"Đ"},
      {0xD8, u"\uF8FF©"},
      {0xDE, u"Æ»–"},
      {0xE6, u"ćÁč"},
      {0xF0, u"đ"},
      {0xF9, u"πË"},
      {0xFD, u"Êæ"}}},
    {37, 0, "x-mac-icelandic", {{0xA0, u"Ý"}, {0xDC, u"ÐðÞþý"}}},
    {38, 0, "x-mac-romanian", {{0xAE, u"ĂȘ"}, {0xBE, u"ăș"}, {0xDE, u"Țț"}}},
};
}  // namespace qz
