import { expect, test } from "vitest";
import { withoutSecrets } from "./withoutSecrets.ts";

test.each([
  ["corvane://oauth?state=s1&userId=u1&secret=s2", "corvane://oauth"],
  ["app://corvane/reset-password?userId=u1&secret=s2&lang=de", "app://corvane/reset-password?lang=de"],
  ["app://corvane/a?lang=de&state=s1#top", "app://corvane/a?lang=de#top"],
  ["app://corvane/a?estate=1", "app://corvane/a?estate=1"],
  ["https://llm.example/v1/models?key=abc", "https://llm.example/v1/models"],
  ["https://x.example/login?password=p&next=shelf", "https://x.example/login?next=shelf"],
  ["https://x.example/reset?page=2#session_token=s", "https://x.example/reset?page=2"],
  ["https://x.example/back?code=c&access_token=t&api_key=k&lang=de", "https://x.example/back?lang=de"],
])("%s is logged as %s", (address, logged) => {
  expect(withoutSecrets(address)).toBe(logged);
  expect(withoutSecrets(JSON.stringify([address, address]))).toBe(JSON.stringify([logged, logged]));
});
