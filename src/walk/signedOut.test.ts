// @vitest-environment happy-dom
// @vitest-environment-options {"url": "http://localhost/"}
import { testEverythingAt } from "../testing/testEverythingAt.ts";

testEverythingAt(["/login", "/register", "/forgot-password", "/reset-password"], {
  isSignedIn: false,
  elsewhere: "/nowhere",
});
