import { lazy, Suspense } from "react";
import { createBrowserRouter, createHashRouter, type RouteObject } from "react-router";
import { PageShell } from "#design/pages/PageShell.tsx";
import { ForgotPasswordScreen } from "#screens/auth/ForgotPasswordScreen.tsx";
import { LoginScreen } from "#screens/auth/LoginScreen.tsx";
import { RegisterScreen } from "#screens/auth/RegisterScreen.tsx";
import { ResetPasswordScreen } from "#screens/auth/ResetPasswordScreen.tsx";
import { LostScreen } from "#screens/LostScreen.tsx";
import { GuestOnly, RequireAuth } from "./guards.tsx";
import { AppViewport } from "./root/AppViewport.tsx";
import { appViewportRef } from "./root/appViewportRef.ts";
import { DesktopAppShell } from "./root/DesktopAppShell.tsx";

// A start reads the code of the screen that it shows, not that of the whole program.
const HomeScreen = lazy(async () => ({ default: (await import("#screens/home/HomeScreen.tsx")).HomeScreen }));
const ReaderScreen = lazy(async () => ({ default: (await import("#screens/reader/ReaderScreen.tsx")).ReaderScreen }));

const screens: RouteObject[] = [
  {
    path: "/",
    element: (
      <RequireAuth>
        <Suspense fallback={<PageShell />}>
          <HomeScreen viewport={appViewportRef} />
        </Suspense>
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
  {
    path: "/read/:bookId",
    element: (
      <RequireAuth>
        <Suspense fallback={<PageShell />}>
          <ReaderScreen />
        </Suspense>
      </RequireAuth>
    ),
  },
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
