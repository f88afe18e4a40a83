import { useT } from "#core/base/locale/translate.ts";
import { useReaderStore } from "#core/reader/useReaderStore.ts";
import { Toast } from "#design/dialogs/Toast.tsx";
import { toastActionSpec } from "./toastActions.ts";

/** The one toast of the whole application, as the reader store holds it. */
export function ErrorToast() {
  const t = useT();
  const message = useReaderStore((state) => state.toastMessage);
  const tone = useReaderStore((state) => state.toastTone);
  const action = toastActionSpec(useReaderStore((state) => state.toastAction));
  const dismiss = () => useReaderStore.getState().setToastMessage(null);
  const runAction = () => {
    dismiss();
    action?.run();
  };
  return (
    <div data-testid="error-toast" className="u-contents">
      {message && (
        <Toast
          message={message}
          tone={tone}
          dismissLabel={t("common.close")}
          onDismiss={dismiss}
          action={action && { label: t(action.labelKey), onAction: runAction }}
        />
      )}
    </div>
  );
}
