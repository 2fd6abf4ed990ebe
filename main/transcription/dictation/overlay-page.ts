/** The pill of dictation. The core calls its `setState(state, label)` and `fadeOut()`. */
export function getOverlayHtml(): string {
  // `setState` replaces the whole class, so nothing of the stage before remains and a faded pill
  // comes back; `error` alone changes the look, with still bars. The label is set as text, so
  // markup in a message is shown, not parsed. The fade takes 160 ms and must stay below
  // OVERLAY_FADE_MS (300), when the window is hidden. In the window of 200 by 56 the pill leaves
  // 14 px at each side and 10 above and below.
  return `<!doctype html>
<meta charset="utf-8">
<style>
  html, body { margin: 0; height: 100%; overflow: hidden; background: transparent; }
  body { display: flex; align-items: center; justify-content: center; }
  #pill {
    box-sizing: border-box; width: 172px; height: 36px; padding: 0 14px; border-radius: 18px;
    display: flex; align-items: center; justify-content: center; gap: 10px;
    background: rgb(0 0 0 / 82%); color: #fff; font: 500 13px system-ui, sans-serif;
    user-select: none; opacity: 0; transform: translateY(4px);
    transition: opacity 160ms ease, transform 160ms ease;
  }
  #pill.shown { opacity: 1; transform: none; }
  #bars { display: flex; flex: none; align-items: center; gap: 3px; height: 14px; }
  #bars i { width: 3px; height: 6px; border-radius: 2px; background: #fff; animation: sound 700ms ease-in-out infinite alternate; }
  #bars i:nth-child(2) { animation-delay: 120ms; }
  #bars i:nth-child(3) { animation-delay: 240ms; }
  #pill.error #bars i { height: 3px; animation: none; }
  #label { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
  @keyframes sound { from { height: 6px; } to { height: 14px; } }
</style>
<div id="pill"><div id="bars"><i></i><i></i><i></i></div><span id="label"></span></div>
<script>
  const pill = document.getElementById('pill');
  function setState(state, label) {
    pill.className = 'shown ' + state;
    document.getElementById('label').textContent = label;
  }
  function fadeOut() {
    pill.classList.remove('shown');
  }
</script>`;
}
