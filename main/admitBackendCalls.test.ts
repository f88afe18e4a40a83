import { expect, test, vi } from "vitest";
import { admitBackendCalls } from "./admitBackendCalls.ts";

type Answer = { statusLine?: string; responseHeaders: Record<string, string | string[]> };
type Hook = (details: object, callback: (answer: Answer) => void) => void;

/**
 * `vi.mock` is moved above the imports, so the state its factory uses has to be hoisted as well.
 */
const shell = vi.hoisted(() => ({ urls: [] as string[], hook: undefined as Hook | undefined }));
vi.mock("electron", () => ({
  app: { isPackaged: true },
  session: {
    defaultSession: {
      webRequest: {
        onHeadersReceived({ urls }: { urls: string[] }, hook: Hook) {
          Object.assign(shell, { urls, hook });
        },
      },
    },
  },
}));

test("the page may read what the backend answers, whatever the backend says of others", () => {
  admitBackendCalls("https://books.test");
  expect(shell.urls).toEqual(["https://books.test/*"]);
  const answerTo = (method: string) => {
    // The two spellings show that the backend's own headers are found whatever their case.
    const responseHeaders = { "access-control-allow-origin": ["a"], "ACCESS-CONTROL-ALLOW-ORIGIN": ["b"], ETag: ["1"] };
    let answer: Answer | undefined;
    // The hook calls back before it returns, so `answer` is already set on the next line.
    shell.hook?.({ method, responseHeaders }, (given) => (answer = given));
    return answer;
  };
  const admitted = { "Access-Control-Allow-Origin": "app://corvane", "Access-Control-Allow-Credentials": "true" };
  // The exact comparison also proves that a GET keeps its status line, since none is given.
  expect(answerTo("GET")).toEqual({ responseHeaders: { ETag: ["1"], ...admitted } });
  const asked = answerTo("OPTIONS");
  expect(asked).toMatchObject({ statusLine: "HTTP/1.1 204 No Content", responseHeaders: admitted });
  // Turns a comma-separated header into a list, so the checks don't depend on its order.
  const listed = (name: string) => `${asked?.responseHeaders[`Access-Control-Allow-${name}`]}`.split(", ");
  expect(listed("Methods")).toEqual(expect.arrayContaining(["GET", "POST", "PUT", "PATCH", "DELETE"]));
  const sent = ["Authorization", "Content-Type", "X-Request-Id", "X-Corvane-Source"];
  expect(listed("Headers")).toEqual(expect.arrayContaining(sent));
});
