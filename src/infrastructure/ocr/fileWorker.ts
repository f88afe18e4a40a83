import { type FileWork, workOnFile } from "./workOnFile.ts";

self.onmessage = ({ data }: MessageEvent<FileWork>) => {
  workOnFile(data).then((result) => self.postMessage(result), reportError);
};
