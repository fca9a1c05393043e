/** What may become a link: an address of the web. What people type could be a script. */
export function webAddress(typed: string): string | undefined {
  const url = URL.parse(/^[a-z][a-z0-9+.-]*:/i.test(typed) ? typed : `https://${typed}`)
  return typed.trim() && url && /^https?:$/.test(url.protocol) ? url.href : undefined
}
