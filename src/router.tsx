import { createBrowserRouter, createHashRouter, type RouteObject } from "react-router";
import { ForgotPasswordScreen } from "#screens/auth/ForgotPasswordScreen.tsx";
import { LoginScreen } from "#screens/auth/LoginScreen.tsx";
import { RegisterScreen } from "#screens/auth/RegisterScreen.tsx";
import { ResetPasswordScreen } from "#screens/auth/ResetPasswordScreen.tsx";
import { HomeScreen } from "#screens/home/HomeScreen.tsx";
import { ReaderScreen } from "#screens/reader/ReaderScreen.tsx";
import { GuestOnly, RequireAuth } from "./guards.tsx";
import { LostScreen } from "./LostScreen.tsx";
import { AppViewport } from "./root/AppViewport.tsx";
import { appViewportRef } from "./root/appViewportRef.ts";
import { DesktopAppShell } from "./root/DesktopAppShell.tsx";

const screens: RouteObject[] = [
  {
    path: "/",
    element: (
      <RequireAuth>
        <HomeScreen viewport={appViewportRef} />
      </RequireAuth>
    ),
  },
  {
    path: "/read/:bookId",
    element: (
      <RequireAuth>
        <ReaderScreen />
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
