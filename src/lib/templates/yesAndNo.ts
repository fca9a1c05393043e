/** How a switch stands in a document, in each language that templates are written in. */
const words: Record<string, readonly [yes: string, no: string] | undefined> = {
  ar: ['نعم', 'لا'],
  cs: ['Ano', 'Ne'],
  da: ['Ja', 'Nej'],
  de: ['Ja', 'Nein'],
  el: ['Ναι', 'Όχι'],
  es: ['Sí', 'No'],
  fi: ['Kyllä', 'Ei'],
  fr: ['Oui', 'Non'],
  he: ['כן', 'לא'],
  hi: ['हाँ', 'नहीं'],
  hu: ['Igen', 'Nem'],
  it: ['Sì', 'No'],
  ja: ['はい', 'いいえ'],
  ko: ['예', '아니요'],
  nb: ['Ja', 'Nei'],
  nl: ['Ja', 'Nee'],
  pl: ['Tak', 'Nie'],
  pt: ['Sim', 'Não'],
  ro: ['Da', 'Nu'],
  ru: ['Да', 'Нет'],
  sv: ['Ja', 'Nej'],
  tr: ['Evet', 'Hayır'],
  uk: ['Так', 'Ні'],
  zh: ['是', '否'],
}

export function yesOrNo(isYes: boolean, language = 'en'): string {
  const [yes, no] = words[language] ?? ['Yes', 'No']
  return isYes ? yes : no
}
