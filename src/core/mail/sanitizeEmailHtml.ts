const removedTags = new Set(
  'script noscript iframe frame frameset object embed applet form input button select textarea link meta base template svg math'.split(
    ' ',
  ),
)

/** Attributes that lead somewhere. */
const addressed = new Set(['href', 'src', 'action', 'formaction', 'xlink:href'])

/**
 * What a stranger's mail shows, without all that could run, embed another page, submit something or change how
 * addresses are read. Links open outside the app. Pictures that came with the mail keep their "cid:" address, for
 * `mailPage` to put them in. Styles stay, so show the result in `MailFrame` alone, which nothing in it can leave.
 */
export function sanitizeEmailHtml(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  clean(body)
  return body.innerHTML
}

function clean(node: Element): void {
  for (const child of [...node.children]) {
    if (removedTags.has(child.tagName.toLowerCase())) {
      child.remove()
      continue
    }
    for (const { name, value } of [...child.attributes]) {
      const key = name.toLowerCase()
      if (key.startsWith('on') || key === 'srcdoc' || key === 'ping') child.removeAttribute(name)
      else if (addressed.has(key) && !leadsOutside(value, key)) child.setAttribute(name, '#')
    }
    if (child.tagName.toLowerCase() === 'a') {
      child.setAttribute('target', '_blank')
      child.setAttribute('rel', 'noopener noreferrer')
    }
    clean(child)
  }
}

/**
 * Only to the web, or to a new mail. Browsers pass over control characters, so "java\nscript:" is one scheme to them;
 * an address without a scheme would lead into the app itself.
 */
function leadsOutside(address: string, attribute: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what browsers leave out.
  const read = address.replace(/[\u0000-\u0020\u007f-\u00a0]+/g, '')
  return (attribute === 'src' ? /^(https?:\/\/|cid:)/i : /^(https?:\/\/|mailto:)/i).test(read)
}
