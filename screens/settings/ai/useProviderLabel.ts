import { useDesktopT, useT } from "#core/base/locale/translate.ts";
import { listProviders } from "#core/study/llm/providers/providers.ts";

/** What a provider is called in the UI's language. */
export function useProviderLabel(): (provider: string) => string {
  const t = useT();
  const desktopT = useDesktopT();
  return (provider) => {
    if (provider === "custom") return t("settings.custom");
    if (provider === "local") return desktopT("local.provider");
    return listProviders().find(({ key }) => key === provider)?.label ?? provider;
  };
}
