import { useState } from "react";
import { Specimen, Stage } from "../gallery/Specimen.tsx";
import { AuthBrand } from "./AuthBrand.tsx";
import { AuthDivider } from "./AuthDivider.tsx";
import { AuthErrorBox } from "./AuthErrorBox.tsx";
import { AuthNotice } from "./AuthNotice.tsx";
import { AuthPasswordField } from "./AuthPasswordField.tsx";
import { AuthProviders } from "./AuthProviders.tsx";
import { AuthShell } from "./AuthShell.tsx";
import { AuthSubmitButton } from "./AuthSubmitButton.tsx";
import { AuthTextField } from "./AuthTextField.tsx";

const nothing = () => {};

export default function Auth() {
  const [email, setEmail] = useState("anna@example.org");
  const [password, setPassword] = useState("secret");
  return (
    <Specimen name="Sign-in">
      <Stage height={760}>
        <AuthShell>
          <AuthBrand blurb="Read in the language you are learning." />
          <form onSubmit={(event) => event.preventDefault()}>
            <AuthTextField
              id="email"
              label="Email"
              type="email"
              value={email}
              onChange={setEmail}
              testId="gallery-email"
            />
            <AuthPasswordField id="password" label="Password" value={password} onChange={setPassword} invalid />
            <AuthErrorBox message="Email and password don't belong together." />
            <AuthSubmitButton label="Sign in" loadingLabel="Signing in…" />
          </form>
          <AuthDivider />
          <AuthProviders providers={[{ id: "google", label: "Continue with Google", onClick: nothing }]} />
        </AuthShell>
      </Stage>
      <Stage height={760}>
        <AuthShell page="verify">
          <AuthBrand wide />
          <AuthTextField id="code" label="Code" variant="code" value="123456" onChange={nothing} />
          <AuthSubmitButton label="Verify" loadingLabel="Checking…" loading />
          <AuthDivider />
          <AuthNotice message="This link has been used already." href="/login" label="Back to sign-in" />
        </AuthShell>
      </Stage>
    </Specimen>
  );
}
