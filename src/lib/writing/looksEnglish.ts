const words = (list: string) => new Set(list.split(' '))

/** Small words that every text has, and that only English has, or only its neighbours. */
const english = words(
  'the and of to is are was were be been it this that these those with for from have has had not you we they he she i my our your their his her will would can could should there here what which who when where how why if or but as at by do does did them us about',
)
const others = words(
  'der die das und ist ein eine einen nicht mit auf für von den dem des ich wir sie sind wird zu el los las una uno que y es por con para como pero está le les un du au aux et est une dans pour sur avec nous vous je il elle ne pas qui o os as um uma não com em do da dos são gli della di che è sono per del al bir ve bu için ile de het een van niet dat zijn voor och att det som är på',
)

/** Whether a text is English; undefined for one that is too short to tell. Misspelled words don't count. */
export function looksEnglish(text: string): boolean | undefined {
  const foreign = text.match(/[^\P{L}\p{Script=Latin}]/gu)?.length ?? 0
  if (foreign > text.length / 4) return false
  let balance = 0
  for (const [word] of text.toLowerCase().matchAll(/\p{L}+/gu)) {
    if (english.has(word)) balance++
    if (others.has(word)) balance--
  }
  return balance === 0 ? undefined : balance > 0
}
