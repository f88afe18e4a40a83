import { createBrowserRouter, createHashRouter, type RouteObject } from "react-router";
import { PageShell } from "#design/PageShell.tsx";
import { ForgotPasswordScreen } from "#screens/auth/ForgotPasswordScreen.tsx";
import { LoginScreen } from "#screens/auth/LoginScreen.tsx";
import { RegisterScreen } from "#screens/auth/RegisterScreen.tsx";
import { ResetPasswordScreen } from "#screens/auth/ResetPasswordScreen.tsx";
import { GuestOnly, RequireAuth } from "./guards.tsx";
import { LostScreen } from "./LostScreen.tsx";
import { AppViewport } from "./root/AppViewport.tsx";
import { DesktopAppShell } from "./root/DesktopAppShell.tsx";

const screens: RouteObject[] = [
  {
    path: "/",
    element: (
      <RequireAuth>
        <PageShell testId="home" clipClass="u-abs-fill" />
      </RequireAuth>
    ),
  },
  {
    path: "/login",
    element: (
      <GuestOnly>
        <LoginScreen />
      </GuestOnly>
    ),
  },
  {
    path: "/register",
    element: (
      <GuestOnly>
        <RegisterScreen />
      </GuestOnly>
    ),
  },
  { path: "/forgot-password", element: <ForgotPasswordScreen /> },
  { path: "/reset-password", element: <ResetPasswordScreen /> },
  { path: "*", element: <LostScreen /> },
];

const routes: RouteObject[] = [
  {
    element: (
      <DesktopAppShell>
        <AppViewport />
      </DesktopAppShell>
    ),
    // A broken screen leaves the window around it standing.
    children: [{ errorElement: <LostScreen />, children: screens }],
  },
];

/** A page from a file has no server that knows its paths, so its routes live in the hash. */
const createRouter = location.protocol === "file:" ? createHashRouter : createBrowserRouter;

export const appRouter = createRouter(routes);
