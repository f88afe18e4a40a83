import { useT } from "#core/base/locale/translate.ts";
import { actionLabel } from "#design/foundations/actionLabel.ts";
import { Button } from "#design/foundations/Button.tsx";
import { useSpeakText } from "./useSpeakText.ts";

interface SpeakButtonProps {
  text: string;
  language: string;
  /** Where the button stands, for the statistics. */
  surface: string;
}

export function SpeakButton({ text, language, surface }: SpeakButtonProps) {
  const t = useT();
  const { speaking, isSupported, toggle } = useSpeakText(text, language, surface);
  const label = t(speaking ? "tts.stop" : "tts.listen");
  return (
    <div className="u-contents" data-testid="ttsbutton">
      {isSupported && (
        <Button
          variant="speak"
          data-testid="tts-button"
          data-interactive=""
          data-speaking={speaking ? "true" : undefined}
          data-once=""
          title={label}
          aria-label={actionLabel(label, text)}
          onClick={toggle}
        />
      )}
    </div>
  );
}
