import { once } from "node:events";
import { type AddressInfo, connect, createServer } from "node:net";

/**
 * Keeps the system from giving a port away on which nobody listens for a while: a connection goes out from it. Gives the
 * way to let go of it.
 */
export async function holdPort(host: string, port: number): Promise<() => void> {
  const other = createServer((connection) => connection.on("error", () => {})).listen(0, host);
  await once(other, "listening");
  const holder = connect({ host, port: (other.address() as AddressInfo).port, localAddress: host, localPort: port });
  await once(holder, "connect");
  return () => {
    holder.resetAndDestroy();
    other.close();
  };
}
