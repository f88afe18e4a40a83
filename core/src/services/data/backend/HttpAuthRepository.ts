import { AuthApi } from "./AuthApi.ts";

/** The account as the registry hands it out. */
export const HttpAuthRepository = { ...AuthApi };
