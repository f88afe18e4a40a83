import { UserMenu } from "#screens/top-bar/user-menu/UserMenu.tsx";
import { UserMenuSurface } from "#screens/top-bar/user-menu/UserMenuSurface.tsx";
import { useHeaderMenu } from "./useHeaderMenu.ts";

/** The reader's initial at the end of the header, with the same menu as on Home. */
export function ReaderUserMenuMount() {
  const { isOpen: open, setOpen } = useHeaderMenu("user");
  return (
    <>
      <UserMenu part="trigger" compact open={open} onOpenChange={setOpen} />
      {open && (
        <div className="rh-user-mount">
          <UserMenu part="panel" open={open} onOpenChange={setOpen}>
            <UserMenuSurface close={() => setOpen(false)} />
          </UserMenu>
        </div>
      )}
    </>
  );
}
