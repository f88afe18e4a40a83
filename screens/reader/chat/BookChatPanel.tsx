import { memo } from "react";
import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { chatCitationJump, lightUpAfter } from "#core/reader/navigation.ts";
import { type ChatCitation as Citation, splitCiteLine } from "#core/study/chat/chatCitations.ts";
import type { ChatTurn } from "#core/study/chat/chatHistory.ts";
import { type ChatModelInfo, chatModelInfo } from "#core/study/chat/chatModelInfo.ts";
import { useTranslationConfig } from "#core/study/llm/config/useTranslationConfig.ts";
import { withoutMarkup } from "#core/study/words/withoutMarkup.ts";
import { usePaper } from "#design/foundations/PaperContext.ts";
import {
  ChatCitation,
  ChatComposer,
  ChatGate,
  ChatIncomplete,
  ChatList,
  ChatMessage,
  ChatPanel,
  ChatWeak,
} from "#design/reader/Chat.tsx";
import { openAiSettings } from "../../common/addresses.ts";
import { closePanel } from "../panels/besidePage.ts";
import { SidePanelFrame } from "../panels/SidePanelFrame.tsx";
import { ChatScopeBar } from "./ChatScopeBar.tsx";
import { useBookChat } from "./useBookChat.ts";
import { useChatCitations } from "./useChatCitations.ts";

const ANSWER = { role: "assistant" } as const;

/** A conversation about the open book. */
export function BookChatPanel() {
  const t = useDesktopT();
  const { config } = useTranslationConfig();
  const model = config && chatModelInfo(config);
  return (
    <SidePanelFrame
      title={t("chat.drawerTitle")}
      count={config ? (model?.model ?? t("chat.notConfigured")) : undefined}
      closeTestId="chat-close"
      tourTarget="chat"
    >
      <ChatPanel paper={usePaper()}>{config && (model ? <Conversation model={model} /> : <NoModel />)}</ChatPanel>
    </SidePanelFrame>
  );
}

function NoModel() {
  const t = useDesktopT();
  return (
    <ChatGate
      testId="chat-unavailable"
      ctaLabel={useT()("settings.aiStatusOpenSettings")}
      onOpenSettings={openAiSettings}
    >
      {t("chat.unavailable")}
    </ChatGate>
  );
}

function Conversation({ model: { model, weak } }: { model: ChatModelInfo }) {
  const t = useDesktopT();
  const chat = useBookChat();
  const { turns, streaming } = chat;
  const citations = useChatCitations(turns);
  return (
    <>
      <ChatList testId="chat-messages" newest={turns.findLast(({ role }) => role === "user")?.id}>
        {weak && <ChatWeak testId="chat-weak">{t("chat.weakNotice")}</ChatWeak>}
        {turns.map((turn) => {
          const { quote } = splitCiteLine(turn.content);
          return <Turn key={turn.id} turn={turn} citation={citations.get(quote ?? "")} />;
        })}
        {streaming !== null && (
          <ChatMessage testId="chat-message" streaming {...ANSWER}>
            {bodyOf(streaming)}
          </ChatMessage>
        )}
        {chat.incomplete && (
          <ChatIncomplete
            message={t("chat.incomplete")}
            messageTestId="chat-incomplete"
            retryLabel={t("chat.retry")}
            retryTestId="chat-retry"
            onRetry={chat.retry}
          />
        )}
      </ChatList>
      <ChatComposer
        value={chat.input}
        onChange={chat.setInput}
        onSubmit={chat.send}
        placeholder={t("chat.placeholder")}
        sendLabel={t("chat.send")}
        inputTestId="chat-input"
        sendTestId="chat-send"
        scope={<ChatScopeBar scope={chat.scope} model={model} onChange={chat.cycleScope} />}
      />
    </>
  );
}

/**
 * An answer without the line that quotes the book. That line is never seen, not even while its first letters arrive.
 */
function bodyOf(streaming: string): string {
  return withoutMarkup(splitCiteLine(streaming.replace(/\n[^\p{L}\p{N}]{0,9}(C(I(TE?)?)?\**)?$/u, "")).body);
}

/** Memoised, so that a turn isn't drawn anew at every piece of the answer that arrives below it. */
const Turn = memo(function Turn({ turn: { role, content }, citation }: { turn: ChatTurn; citation?: Citation }) {
  const { body } = splitCiteLine(content);
  // The answer was cut off before its first word.
  if (!body && !citation) return null;
  return (
    <ChatMessage testId="chat-message" role={role} cite={citation && <CitationButton citation={citation} />}>
      {role === "assistant" ? withoutMarkup(body) : body}
    </ChatMessage>
  );
});

function CitationButton({ citation }: { citation: Citation }) {
  const t = useDesktopT();
  const { quote, page, paragraph, sentenceIdx, rawStart, rawEnd } = citation;
  const jump = () => {
    void lightUpAfter(chatCitationJump(sentenceIdx, rawStart), { rawStart, rawEnd });
    closePanel();
  };
  return (
    <ChatCitation testId="chat-cite" quote={quote} where={t("chat.citeWhere", { page, paragraph })} onJump={jump} />
  );
}
