import { useT } from "#core/base/locale/translate.ts";
import type { HomeTab } from "#core/home/useHomeTabStore.ts";
import { flagAttr } from "#design/foundations/markup.ts";
import { chooseWithArrows } from "#design/interaction/arrowKeys.ts";
import { HOME_TABS, homeTabLabelKey } from "./homeTabs.ts";

export interface HomeTabsProps {
  /** The marked tab; null where the screen belongs to none of them. */
  active: HomeTab | null;
  onSwitch: (tab: HomeTab) => void;
}

export function HomeTabs({ active, onSwitch }: HomeTabsProps) {
  const t = useT();
  return (
    // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: the tabs are the way through the program
    <nav role="tablist" tabIndex={-1} data-testid="home-tabs" className="home-tabs" onKeyDown={chooseWithArrows}>
      {HOME_TABS.map((tab) => (
        <button
          key={tab}
          type="button"
          role="tab"
          data-testid={`home-tab-${tab}`}
          data-tab={tab}
          className="home-tab corvane-ia"
          data-active={flagAttr(tab === active)}
          aria-selected={tab === active}
          tabIndex={tab === (active ?? HOME_TABS[0]) ? 0 : -1}
          title={t(homeTabLabelKey(tab))}
          onClick={() => onSwitch(tab)}
        >
          {t(homeTabLabelKey(tab))}
        </button>
      ))}
    </nav>
  );
}
