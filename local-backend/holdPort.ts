import { once } from "node:events";
import { type AddressInfo, connect, createServer } from "node:net";

/**
 * Keeps a port on which nobody listens for a while from being given to another program, by a connection that goes out
 * from it. The returned function lets go of the port.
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
