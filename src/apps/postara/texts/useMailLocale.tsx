import type { ReactNode } from 'react'
import { deviceRecord, useDeviceRecord } from '#core/data/deviceRecord.ts'
import { ar } from './ar.ts'
import { en, type MailText } from './en.ts'

export type { MailText } from './en.ts'
export type Locale = 'en' | 'ar'

/** The languages of the mail app, in the order in which they are offered. */
export const locales: readonly {
  code: Locale
  label: string
  nativeLabel: string
  dir: 'ltr' | 'rtl'
  texts: Record<MailText, string>
}[] = [
  { code: 'en', label: 'English', nativeLabel: 'English', dir: 'ltr', texts: en },
  { code: 'ar', label: 'Arabic', nativeLabel: 'العربية', dir: 'rtl', texts: ar },
]

const chosen = deviceRecord<Locale>({
  key: 'postara_locale',
  read: (stored) => locales.find(({ code }) => code === stored)?.code ?? 'en',
})

type Values = Readonly<Record<string, string | number>>

/**
 * A text in the language that is shown, with its values. For what no component renders, such as a toast. "{count:thread|threads}"
 * is the first word for one of them.
 */
export function t(key: MailText, values: Values = {}): string {
  const { texts } = locales.find(({ code }) => code === chosen.get()) ?? locales[0]!
  return texts[key]
    .replace(/\{(\w+):([^|{}]*)\|([^{}]*)\}/g, (_, name: string, one: string, more: string) =>
      values[name] === 1 ? one : more,
    )
    .replace(/\{(\w+)\}/g, (whole, name: string) => String(values[name] ?? whole))
}

/** The language of the mail app and the way to another one. A component that uses it follows a change. */
export function useMailLocale() {
  const locale = useDeviceRecord(chosen)
  const at = locales.findIndex(({ code }) => code === locale)
  const { dir } = locales[at]!
  return {
    t,
    locale,
    dir,
    isRTL: dir === 'rtl',
    setLocale: chosen.set,
    toggleLocale: () => chosen.set(locales[(at + 1) % locales.length]!.code),
  }
}

/** Lays out what it holds in the direction of the language. */
export function MailLocaleProvider({ children }: { children: ReactNode }) {
  const { dir, locale } = useMailLocale()
  return (
    <div dir={dir} lang={locale} className="flex min-h-0 min-w-0 flex-1 flex-col">
      {children}
    </div>
  )
}
