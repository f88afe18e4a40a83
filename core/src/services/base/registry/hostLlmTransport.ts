export interface HostLlmRequest {
  method: string;
  headers: Record<string, string>;
  body?: string;
}

export interface HostLlmResponse {
  status: number;
  ok: boolean;
  text(): Promise<string>;
}

export type HostLlmTransport = (url: string, init: HostLlmRequest, timeoutMs: number) => Promise<HostLlmResponse>;

let transport: HostLlmTransport | undefined;

export function setHostLlmTransport(next: HostLlmTransport): void {
  transport = next;
}

export function requireHostLlmTransport(): HostLlmTransport {
  if (!transport) throw new Error("LLM_HOST_TRANSPORT_MISSING");
  return transport;
}
