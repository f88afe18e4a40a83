/** The tables come without types of their own. */
declare module "opencc-js/dict/*Characters" {
  const characters: string;
  export default characters;
}
