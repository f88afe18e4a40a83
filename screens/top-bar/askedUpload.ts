import { useEffect, useState } from "react";
import { useLocation, useNavigate } from "react-router";

/** What a link to Home carries to have the upload dialog opened there. */
export const ASKED_UPLOAD = { upload: true };

/** Whether Home was reached by such a link. That leaves the history, so that a reload doesn't ask again. */
export function useAskedUpload(): boolean {
  const location = useLocation();
  const navigate = useNavigate();
  const isAsked = location.state?.upload === true;
  useEffect(() => {
    if (isAsked) void navigate(location, { replace: true, state: null });
  }, [isAsked, location, navigate]);
  return useState(isAsked)[0];
}
