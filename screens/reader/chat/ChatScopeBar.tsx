import { useDesktopT } from "#core/base/locale/translate.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import type { ChatScope as Scope } from "#core/study/chat/chatPrompt.ts";
import { iconUrlFor } from "#design/foundations/icons.ts";
import { ChatScope } from "#design/reader/Chat.tsx";

interface ChatScopeBarProps {
  scope: Scope;
  model: string;
  onChange: () => void;
}

export function ChatScopeBar({ scope, model, onChange }: ChatScopeBarProps) {
  const t = useDesktopT();
  const page = useReaderStore((state) => state.currentPage?.pageNumber ?? 1);
  const labels = { read: t("chat.scopeRead", { page }), sel: t("chat.scopeSel"), all: t("chat.scopeAll") };
  return (
    <ChatScope
      testId="chat-scope"
      iconUrl={iconUrlFor(scope === "sel" ? "text-select" : "book-open")}
      model={model}
      changeLabel={t("chat.scopeChange")}
      changeTestId="chat-scope-change"
      onChange={onChange}
    >
      {labels[scope]}
    </ChatScope>
  );
}
