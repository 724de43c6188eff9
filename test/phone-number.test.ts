import assert from "node:assert/strict";
import { test } from "node:test";
import { mobileNumber, phoneKey } from "../public/common/phone-number.ts";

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
    for (const way of [key, ...ways]) assert.equal(phoneKey(way), key, way);
  }
  assert.equal(mobileNumber("۹۱۲۱۲۳۴۵۶۷"), "09121234567");
  assert.equal(mobileNumber("021 88776655"), "");
});
