// @vitest-environment happy-dom
// @vitest-environment-options {"url": "http://localhost/"}
import { testEverythingAt } from "../testing/testEverythingAt.ts";

testEverythingAt(["/read/ID"], { within: "body", elsewhere: "/settings", isNarrow: true });
