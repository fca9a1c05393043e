/*
 * Builds the HTML that puts a booking page on another website: as a frame within the page, as a
 * button, or as a badge fixed to the corner. Each kind reads only its part of the wish. The frame
 * uses the embed address, the size and the match text, while button and badge share the popup
 * address, the text, the icon and the gradient.
 */
import { escapeHtml } from '#lib/text.ts'

export type EmbedKind = 'inline' | 'popup' | 'badge'

export interface EmbedWish {
  /** The booking page as it stands inside the frame. */
  embedAddress: string
  /** As the frame's attribute has it: "100%". */
  width: string
  /**
   * In pixels, and only the height to start with: the optional script sets another when the framed
   * page reports one.
   */
  height: number
  /** A part of the address by which the script finds the frame. */
  matchText: string
  /**
   * Opened in a window of its own by the button and the badge.
   */
  popupAddress: string
  buttonText: string
}

/**
 * Drawn in `currentColor`, so it takes the white of the button around it.
 */
const icon =
  '<svg width="16" height="16" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2"><rect x="3" y="4" width="18" height="18" rx="2" ry="2"/><line x1="16" y1="2" x2="16" y2="6"/><line x1="8" y1="2" x2="8" y2="6"/><line x1="3" y1="10" x2="21" y2="10"/></svg>'
const gradient = 'linear-gradient(135deg, hsl(262, 83%, 58%), hsl(262, 83%, 48%))'
/**
 * Goes into an `onclick` in double quotes, hence the single quotes within. The window has a name,
 * so a second click reuses it instead of opening another.
 */
const opens = (address: string) =>
  `window.open('${address}', 'daymark', 'width=700,height=800,scrollbars=yes')`

/** What a host pastes into their own website; nothing for a kind that isn't known. */
export function embedCode(kind: string, wish: EmbedWish): string {
  const { embedAddress, width, height, matchText, popupAddress, buttonText } = wish
  // Escaped because it stands as text between tags.
  const text = escapeHtml(buttonText)
  if (kind === 'inline') {
    // The script listens only to messages from the origin of the embed address, that is its
    // scheme, host and port without the path. `new URL` throws on a relative address, so this kind
    // needs a whole one. Quotes and backslashes are taken out of `matchText` because it sits in a
    // quoted selector within a quoted string.
    return `<!-- Daymark Embed Widget -->
<iframe
  src="${embedAddress}"
  width="${width}"
  height="${height}px"
  frameborder="0"
  style="border: none; border-radius: 12px; overflow: hidden;"
  allow="clipboard-write"
></iframe>

<!-- Optional: Auto-resize script -->
<script>
  window.addEventListener('message', function (event) {
    if (event.origin !== '${new URL(embedAddress).origin}') return;
    if (event.data && typeof event.data === 'object' && event.data.type === 'daymark-embed-height') {
      var frame = document.querySelector('iframe[src*="${matchText.replace(/['"\\]/g, '')}"]');
      if (frame) frame.style.height = event.data.height + 'px';
    }
  });
</script>`
  }
  if (kind === 'popup') {
    return `<!-- Daymark Popup Button -->
<button
  onclick="${opens(popupAddress)}"
  style="background: ${gradient}; color: white; padding: 12px 24px; border: none; border-radius: 8px; font-size: 16px; font-weight: 500; cursor: pointer; display: inline-flex; align-items: center; gap: 8px; transition: transform 0.2s, box-shadow 0.2s;"
  onmouseover="this.style.transform='translateY(-2px)'; this.style.boxShadow='0 4px 12px rgba(0,0,0,0.15)';"
  onmouseout="this.style.transform='translateY(0)'; this.style.boxShadow='none';"
>
  ${icon}
  ${text}
</button>`
  }
  if (kind === 'badge') {
    // Hovering is done in CSS here, where the popup button uses inline handlers because it comes
    // without a style block.
    return `<!-- Daymark Floating Badge -->
<style>
  .daymark-badge { position: fixed; bottom: 24px; right: 24px; z-index: 9999; }
  .daymark-badge button { background: ${gradient}; color: white; padding: 14px 20px; border: none; border-radius: 50px; font-size: 14px; font-weight: 600; cursor: pointer; display: flex; align-items: center; gap: 8px; box-shadow: 0 4px 20px rgba(124, 58, 237, 0.4); transition: transform 0.2s, box-shadow 0.2s; }
  .daymark-badge button:hover { transform: translateY(-2px); box-shadow: 0 6px 24px rgba(124, 58, 237, 0.5); }
</style>
<div class="daymark-badge">
  <button onclick="${opens(popupAddress)}">
    ${icon}
    ${text}
  </button>
</div>`
  }
  return ''
}
