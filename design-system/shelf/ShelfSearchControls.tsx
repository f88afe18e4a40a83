import { useState } from "react";
import { flagAttr } from "../foundations/markup.ts";

export interface ShelfSearch {
  value: string;
  onChange: (value: string) => void;
  placeholder: string;
  /** Adds a book. Only in the narrow layout, which has no other button for it. */
  onAdd?: () => void;
  addTitle?: string;
}

/** Search and upload of the narrow toolbar: the field takes room only while it is used. */
export function ShelfSearchControls({ value, onChange, placeholder, onAdd, addTitle }: ShelfSearch) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <div className="stb-spacer sm:hidden" />
      {!open && <ShelfSearchToggle title={placeholder} active={value !== ""} onOpen={() => setOpen(true)} />}
      {onAdd && <ShelfUploadButton title={addTitle} onAdd={onAdd} />}
      {open && (
        <ShelfSearchInput value={value} onChange={onChange} placeholder={placeholder} onLeave={() => setOpen(false)} />
      )}
    </>
  );
}

/** The button that opens the field. It looks active while the shelf is searched although the field is closed. */
function ShelfSearchToggle({ title, active, onOpen }: { title: string; active: boolean; onOpen: () => void }) {
  return (
    <button
      type="button"
      data-testid="bookshelf-search-toggle"
      className="stb-icon-btn corvane-ia"
      data-on={flagAttr(active)}
      title={title}
      aria-label={title}
      onClick={onOpen}
    >
      <span className="stb-icon stb-icon-search" aria-hidden="true" />
    </button>
  );
}

function ShelfUploadButton({ title, onAdd }: { title?: string; onAdd: () => void }) {
  return (
    <button
      type="button"
      data-testid="bookshelf-upload"
      data-tour-target="upload-btn"
      className="stb-icon-btn corvane-ia"
      title={title}
      aria-label={title}
      onClick={onAdd}
    >
      <span className="stb-icon stb-icon-plus" aria-hidden="true" />
    </button>
  );
}

interface ShelfSearchInputProps {
  value: string;
  onChange: (value: string) => void;
  placeholder: string;
  /** Called when the field is left empty. */
  onLeave: () => void;
}

function ShelfSearchInput({ value, onChange, placeholder, onLeave }: ShelfSearchInputProps) {
  return (
    <div className="stb-search-wrap">
      <span className="stb-icon stb-icon-search" aria-hidden="true" />
      <input
        // biome-ignore lint/a11y/noAutofocus: the field takes the place of the button that was just pressed
        autoFocus
        type="text"
        data-testid="bookshelf-search"
        className="stb-input"
        placeholder={placeholder}
        aria-label={placeholder}
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onBlur={() => {
          if (value === "") onLeave();
        }}
      />
    </div>
  );
}
