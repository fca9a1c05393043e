/** What someone reads mail with, as far as their program says so. */
export function readDevice(request: Request): { device: string; browser: string } {
  const agent = request.headers.get('user-agent') ?? ''
  const device = /ipad|tablet|android(?!.*mobile)/i.test(agent)
    ? 'tablet'
    : /mobi|iphone|android/i.test(agent)
      ? 'mobile'
      : 'desktop'
  const browser = programs.find(([, sign]) => sign.test(agent))?.[0] ?? 'Other'
  return { device, browser }
}

/** From the one that names itself most exactly to those that all others claim to be. */
const programs: [string, RegExp][] = [
  ['Gmail', /googleimageproxy/i],
  ['Yahoo Mail', /yahoomailproxy/i],
  ['Outlook', /outlook|msoffice/i],
  ['Thunderbird', /thunderbird/i],
  ['Edge', /edg(e|a|ios)?\//i],
  ['Opera', /opr\//i],
  ['Firefox', /firefox|fxios/i],
  ['Chrome', /chrome|crios/i],
  ['Apple Mail', /applewebkit(?!.*safari)/i],
  ['Safari', /safari/i],
]
