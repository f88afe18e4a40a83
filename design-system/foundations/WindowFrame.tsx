/** The window's paper grain and its spine, placed before the column that holds the screens. */
export function WindowFrame() {
  return (
    <div className="u-contents" data-testid="window-frame">
      <div className="el-grain" aria-hidden="true" />
      <div className="el-spine" aria-hidden="true">
        <span className="el-spine-word">Corvane</span>
      </div>
    </div>
  );
}
