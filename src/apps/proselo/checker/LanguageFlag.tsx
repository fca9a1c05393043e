import type { ReactNode } from 'react'

const across = (...colours: string[]) =>
  colours.map((colour, i) => (
    <rect key={colour} y={(12 / colours.length) * i} width="16" height="12" fill={colour} />
  ))
const upright = (...colours: string[]) =>
  colours.map((colour, i) => (
    <rect key={colour} x={(16 / colours.length) * i} width="16" height="12" fill={colour} />
  ))
const star = 'M0-1 .59.81-.95-.31H.95L-.59.81Z'
/** A moon that opens to the right. */
const moon = 'M1.6-2.2A2.8 2.8 0 1 0 1.6 2.2 2.3 2.3 0 1 1 1.6-2.2Z'

/** Drawn, since not every system has flags among its letters. As simple as 16 pixels can show. */
const flags: Record<string, ReactNode> = {
  ar: (
    <>
      {across('#006c35')}
      <path d="M4 4h8M4.8 5.6h6.4M4 8.5h8" stroke="#fff" />
    </>
  ),
  en: (
    <>
      {across('#012169')}
      <path d="m0 0 16 12M16 0 0 12" stroke="#fff" strokeWidth="2.4" />
      <path d="m0 0 16 12M16 0 0 12" stroke="#c8102e" strokeWidth=".8" />
      <path d="M8 0v12M0 6h16" stroke="#fff" strokeWidth="4" />
      <path d="M8 0v12M0 6h16" stroke="#c8102e" strokeWidth="2.4" />
    </>
  ),
  es: (
    <>
      {across('#aa151b')}
      <path d="M0 6h16" stroke="#f1bf00" strokeWidth="6" />
    </>
  ),
  fr: upright('#002654', '#fff', '#ce1126'),
  de: across('#000', '#d00', '#ffce00'),
  he: (
    <>
      {across('#fff')}
      <path d="M0 2h16M0 10h16" stroke="#0038b8" strokeWidth="1.5" />
      <path d="m8 4 1.7 3H6.3ZM8 8 6.3 5h3.4Z" fill="none" stroke="#0038b8" strokeWidth=".5" />
    </>
  ),
  fa: (
    <>
      {across('#239f40', '#fff', '#da0000')}
      <circle cx="8" cy="6" r="1.2" fill="#da0000" />
    </>
  ),
  ur: (
    <>
      {across('#01411c')}
      <path d="M0 0h4v12H0Z" fill="#fff" />
      <path d={moon} transform="translate(9.5 6.3) rotate(-40)" fill="#fff" />
      <path d={star} transform="translate(11.4 4.4)" fill="#fff" />
    </>
  ),
  zh: (
    <>
      {across('#ee1c25')}
      <path d={star} transform="translate(3.6 4) scale(2.2)" fill="#ff0" />
      <path d="M7 1.5h1M8.2 3.2h1M8.2 5.2h1M7 7h1" stroke="#ff0" />
    </>
  ),
  ja: (
    <>
      {across('#fff')}
      <circle cx="8" cy="6" r="3.4" fill="#bc002d" />
    </>
  ),
  ru: across('#fff', '#0039a6', '#d52b1e'),
  pt: (
    <>
      {across('#da291c')}
      <path d="M0 0h6.4v12H0Z" fill="#046a38" />
      <circle cx="6.4" cy="6" r="2.2" fill="#ffe900" />
    </>
  ),
  it: upright('#008c45', '#fff', '#cd212a'),
  tr: (
    <>
      {across('#e30a17')}
      <path d={moon} transform="translate(6 6)" fill="#fff" />
      <path d={star} transform="translate(9.6 6) rotate(-90) scale(1.3)" fill="#fff" />
    </>
  ),
  ko: (
    <>
      {across('#fff')}
      <path d="M5 6a3 3 0 0 1 6 0Z" fill="#cd2e3a" />
      <path d="M5 6a3 3 0 0 0 6 0Z" fill="#0047a0" />
      <path d="m2 3.4 1.4-1.8M12.6 1.6 14 3.4M2 8.6l1.4 1.8M12.6 10.4 14 8.6" stroke="#000" />
    </>
  ),
}

export const hasFlag = (language: string): boolean => language in flags

export const LanguageFlag = ({ language }: { language: string }) => (
  <svg aria-hidden viewBox="0 0 16 12" className="h-3 w-4 shrink-0 rounded-xs ring-1 ring-border">
    {flags[language]}
  </svg>
)
