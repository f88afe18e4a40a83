/*
 * Lays out the dialog parts with fixed sample content, so that their looks can be compared on one
 * page. The parts are rendered open from the start and share one empty handler, so pressing their
 * buttons changes nothing. The sheet, the two kinds of sliding panel and the anchored layer each
 * stand in a Stage, while plates, toasts, banners and drop surfaces lie directly in their
 * Specimen.
 */
import { Icon } from "../foundations/Icon.tsx";
import { iconUrlFor } from "../foundations/icons.ts";
import { Specimen, Stage } from "../gallery/Specimen.tsx";
import { SAMPLES } from "../gallery/samples.ts";
import { AnchoredLayer } from "../interaction/AnchoredLayer.tsx";
import { DropSurface } from "../interaction/DropSurface.tsx";
import { ActionSheet, ActionSheetCancel, ActionSheetScrim } from "./ActionSheet.tsx";
import { ConfirmAction } from "./ConfirmAction.tsx";
import { DialogFooter } from "./DialogFooter.tsx";
import { DialogPlate } from "./DialogPlate.tsx";
import { DrawerHeader } from "./DrawerHeader.tsx";
import { ErrorBanner } from "./ErrorBanner.tsx";
import { ScopeBanner } from "./ScopeBanner.tsx";
import { SlideOver } from "./SlideOver.tsx";
import { SlidePanel } from "./SlidePanel.tsx";
import { Toast } from "./Toast.tsx";

/**
 * Stands in for the required callbacks. Because it never changes any state, a sheet or toast that
 * is dismissed here stays on show.
 */
const nothing = () => {};

/**
 * The samples are chosen in contrasting pairs: a plate with a line break in its title beside a
 * compact one in German, a footer that can go on beside one with ready={false}, a menu item before
 * and after it is armed. The error toast has three lines, so its first becomes the body and the
 * other two the detail. The second ScopeBanner has no title and shows "…", while the first joins
 * three samples into a long one. A new state of a component needs a sample of its own here.
 */
export default function Dialogs() {
  return (
    <>
      <Specimen name="DialogPlate, DialogFooter">
        <div className="gallery-dialog">
          <DialogPlate kicker="New book" title={"Add to\nyour shelf"} tab="This computer" edge="modal" />
          <p style={{ padding: 28 }}>What the dialog is about.</p>
          <DialogFooter cancelLabel="Cancel" onCancel={nothing} ctaLabel="Add book" onCta={nothing} />
        </div>
        <div className="gallery-dialog" style={{ width: 340 }}>
          <DialogPlate kicker="Einstellungen" title={SAMPLES.deLabel} compact edge="sheet" />
          <DialogFooter cancelLabel="Abbrechen" onCancel={nothing} ctaLabel="Übernehmen" ready={false} compact />
        </div>
      </Specimen>
      <Specimen name="ActionSheet">
        <Stage>
          <ActionSheetScrim onDismiss={nothing} testId="gallery-sheet">
            <ActionSheet
              heading={SAMPLES.ru}
              items={[
                { label: "Open", go: nothing },
                {
                  label: "Book settings",
                  // An item with render supplies its own element, here a link, in place of a go
                  // handler. It has to put the given class on that element and set the menuitem
                  // role itself. The href is a bare fragment, so following it doesn't load another
                  // page.
                  render: (className) => (
                    <a className={className} role="menuitem" href="#book">
                      Book settings
                    </a>
                  ),
                },
                { label: "Delete book", go: nothing, danger: true },
                { label: "Tap again to delete", go: nothing, danger: true, armed: true },
              ]}
            />
            <ActionSheetCancel label="Cancel" onCancel={nothing} />
          </ActionSheetScrim>
        </Stage>
        <Stage>
          <SlideOver title="Filters" onDismiss={nothing} closeIcon={<Icon name="x" />} closeLabel="Close">
            <p>One</p>
            <p lang="ko">{SAMPLES.ko}</p>
          </SlideOver>
        </Stage>
      </Specimen>
      <Specimen name="SlidePanel, DrawerHeader">
        <Stage>
          <SlidePanel position="left" testId="gallery-panel">
            <DrawerHeader title="Bookmarks" count={12} edge="drawer" onClose={nothing} />
            <DrawerHeader
              title={SAMPLES.deLabel}
              variant="label"
              edge="part"
              actionIconUrl={iconUrlFor("plus")}
              actionTitle="Add"
              onAction={nothing}
              onClose={nothing}
            />
          </SlidePanel>
        </Stage>
        <Stage>
          <AnchoredLayer x={160} y={120} flipped>
            <div
              className="specimen-tile"
              style={{ background: "var(--paper-float)", boxShadow: "var(--shadow-float)" }}
            >
              anchored
            </div>
          </AnchoredLayer>
        </Stage>
      </Specimen>
      <Specimen name="Toast">
        <Toast message="Saved to your notes." dismissLabel="Dismiss" onDismiss={nothing} />
        <Toast
          tone="error"
          message={"The book could not be opened.\nThe file has moved or was deleted.\nChoose it again to go on."}
          dismissLabel="Dismiss"
          action={{ label: "Choose file", onAction: nothing }}
          onDismiss={nothing}
        />
      </Specimen>
      <Specimen name="Banners" flow="column">
        <ErrorBanner message="The shelf could not be loaded." retryLabel="Try again" onRetry={nothing} />
        <ScopeBanner
          label="Words of one book"
          title={`${SAMPLES.ru} — ${SAMPLES.fr} — ${SAMPLES.de}`}
          action={{ label: "All words", onClick: nothing }}
        />
        <ScopeBanner label="Words of one book" />
        <ConfirmAction prompt="Press delete once more to remove the book." cancelLabel="Cancel" onCancel={nothing} />
      </Specimen>
      <Specimen name="DropSurface">
        <DropSurface>Drop a book here</DropSurface>
        <DropSurface active>Drop a book here</DropSurface>
        <DropSurface file>der-prozess.epub</DropSurface>
      </Specimen>
    </>
  );
}
