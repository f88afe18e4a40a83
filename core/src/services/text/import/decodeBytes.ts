/** What western and central European languages were written in before Windows, and what the platform doesn't know. */
export const [DOS_WESTERN, DOS_CENTRAL] = ["ibm850", "ibm852"];
/** The characters of these encodings from byte 0x80 on. */
const DOS_CHARACTERS = new Map([
  [
    DOS_WESTERN,
    "ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00ad±‗¾¶§÷¸°¨·¹³²■\u00a0",
  ],
  [
    DOS_CENTRAL,
    "ÇüéâäůćçłëŐőîŹÄĆÉĹĺôöĽľŚśÖÜŤťŁ×čáíóúĄąŽžĘę¬źČş«»░▒▓│┤ÁÂĚŞ╣║╗╝Żż┐└┴┬├─┼Ăă╚╔╩╦╠═╬¤đĐĎËďŇÍÎě┘┌█▄ŢŮ▀ÓßÔŃńňŠšŔÚŕŰýÝţ´\u00ad˝˛ˇ˘§÷¸°¨˙űŘř■\u00a0",
  ],
]);

/** Fails for an encoding that doesn't exist. */
export function decodeBytes(encoding: string, bytes: Uint8Array): string {
  const characters = DOS_CHARACTERS.get(encoding);
  if (!characters) return new TextDecoder(encoding).decode(bytes);
  const marked = new TextDecoder("x-user-defined").decode(bytes);
  return marked.replace(/[\uf780-\uf7ff]/g, (character) => characters.charAt(character.charCodeAt(0) - 0xf780));
}
