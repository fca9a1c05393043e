/** What someone reads mail with, as far as their program says so. */
export function readDevice(request: Request): { device: string; browser: string } {
  const agent = request.headers.get('user-agent') ?? ''
  const browser = programs.find(([, sign]) => sign.test(agent))?.[0] ?? 'Other'
  if (isFetched(agent)) return { device: 'Unknown', browser }
  const device = /ipad|tablet|android(?!.*mobile)/i.test(agent)
    ? 'tablet'
    : /mobi|iphone|android/i.test(agent)
      ? 'mobile'
      : 'desktop'
  return { device, browser }
}

/** Whether a mail service fetched a picture for its readers: nothing is known of them then, nor where they are. */
const isFetched = (agent: string) =>
  /googleimageproxy|yahoomailproxy/i.test(agent) || !agent || agent === 'Mozilla/5.0'

/** From the one that names itself most exactly to those that all others claim to be. */
const programs: [string, RegExp][] = [
  ['Gmail', /googleimageproxy/i],
  ['Yahoo Mail', /yahoomailproxy/i],
  // Apple's own service, which says nothing else of itself.
  ['Apple Mail', /^Mozilla\/5\.0$/],
  ['Outlook', /outlook|msoffice/i],
  ['Thunderbird', /thunderbird/i],
  ['Edge', /edg(e|a|ios)?\//i],
  ['Opera', /opr\//i],
  ['Firefox', /firefox|fxios/i],
  ['Chrome', /chrome|crios/i],
  ['Apple Mail', /applewebkit(?!.*safari)/i],
  ['Safari', /safari/i],
]
