// @vitest-environment happy-dom
// @vitest-environment-options {"url": "http://localhost/"}
import { testEverythingAt } from "../testing/testEverythingAt.ts";

testEverythingAt(["/"], { within: "body", elsewhere: "/settings", isNarrow: true });
