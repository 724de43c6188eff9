/*
 * Pins down how phone numbers are recognised: phoneKey has to fold the spellings of one number
 * into one key, and withNumbers has to hand its callback the whole numbers it finds in running
 * text. Both tests are tables, so a new case is one more entry.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { mobileNumber, phoneKey } from "../public/common/phone-number.ts";
import { withNumbers } from "../public/common/texts.ts";

test("one phone number is the same however it is written", () => {
  const WAYS: Record<string, string[]> = {
    "09121234567": [
      "۰۹۱۲ ۱۲۳ ۴۵۶۷",
      "٠٩١٢١٢٣٤٥٦٧",
      "9121234567",
      "+98 912-1234567",
      "0098 912 123 4567",
      "989121234567",
      "+98 (0)912 123 4567",
      "\u200e+989121234567",
    ],
    "02188776655": ["021 88776655", "+98 21 88776655", "982188776655", "2188776655", "(021) 8877-6655"],
    "004712345678": ["+47 12 34 56 78", "0047 12345678"],
    "88776655": ["8877 6655"],
    "": ["", "-", "+", "بدون شماره"],
  };
  for (const [key, ways] of Object.entries(WAYS)) {
    // The key itself is tried too, so phoneKey must give back its own result unchanged.
    for (const way of [key, ...ways]) assert.equal(phoneKey(way), key, way);
  }
  assert.equal(mobileNumber("۹۱۲۱۲۳۴۵۶۷"), "09121234567");
  assert.equal(mobileNumber("021 88776655"), "");
});

test("which digits of a text are one number, read from left to right", () => {
  for (const marked of [
    "قیمت 1500 - 2500",
    "قیمت ۱۵۰۰ - ۲۵۰۰ یا 1,500,000 - 2,500,000",
    "پلاک 12 - 09121112233",
    "پلاک 12 09121112233 09351112233",
    "پلاک 12 - «0912 111 2233» - 14",
    "پلاک ۱۲ «۰۹۱۲ ۱۱۱ ۲۲۳۳» «+98 935 111 2233» ۳",
    "«0912 - 111 - 2233»",
    "پلاک 12 - «021 - 88776655» - 14",
    "«(021) 8877 - 6655» و «+98 21 - 8877 6655» و «021-88776655-7» و «+47 12 34 56 78»",
    "کارت «6037 - 9911 - 2233 - 4455» - 12",
    "«6037-9911-2233-4455» - «6037 9911 2233 4455»",
    "«IR06 0170 0000 0012 3456 7890 01»",
  ]) {
    // Each line is its own expected result: the marks are stripped, and the callback must put them
    // back in the same places and nowhere else, so the prices stay bare.
    const parts = withNumbers(marked.replace(/[«»]/g, ""), (number) => `«${number}»`);
    assert.equal([parts].flat().join(""), marked);
  }
});
