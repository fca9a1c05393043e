/*
 * Turns the text fields of the IMAP form into typed settings and sends them to the server
 * function. The form goes through buildImapConfig first, and connectImapAccount takes what comes
 * out, to test it or to save it. Host names can be proposed beforehand by guessServers, which
 * needs the address alone.
 */
import { callFunction } from '#core/data/functions.ts'

export interface ImapForm {
  email: string
  displayName: string
  imapHost: string
  imapPort: string
  imapSecure: boolean
  imapUsername: string
  smtpHost: string
  smtpPort: string
  smtpSecure: boolean
  smtpUsername: string
  password: string
  separateSmtpPassword: boolean
  smtpPassword: string
}

interface Server {
  host: string
  port: number
  secure: boolean
  username: string
  password: string
}

export interface ImapConnectConfig {
  email: string
  displayName?: string
  imap: Server
  smtp: Server
}

export interface ImapCheck {
  ok: boolean
  detail?: string
}

/**
 * Takes whole numbers from 1 to 65535. "993" gives 993, while "" becomes 0 and "99x" becomes NaN,
 * so both end as undefined.
 */
const readPort = (text: string): number | undefined => {
  const port = Number(text)
  return Number.isInteger(port) && port > 0 && port <= 65_535 ? port : undefined
}

/** What is asked of the server, or nothing while the form isn't complete. */
export function buildImapConfig(form: ImapForm): ImapConnectConfig | undefined {
  const imapPort = readPort(form.imapPort)
  const smtpPort = readPort(form.smtpPort)
  const { email, imapHost, smtpHost, password, displayName } = form
  // A port of 0 was already turned into undefined, so testing for a falsy port rejects no usable
  // one.
  if (!email || !imapHost || !smtpHost || !password || !imapPort || !smtpPort) return undefined
  // A name of spaces becomes "", which spreads to nothing below, so the key is left out instead of
  // being sent empty.
  const name = displayName.trim()
  // Both usernames fall back to the address. Passwords are passed on exactly as typed, while
  // hosts, usernames and the address lose their outer spaces. A separate SMTP password counts once
  // its box is ticked, even if it is still empty.
  return {
    email: email.trim(),
    ...(name && { displayName: name }),
    imap: {
      host: imapHost.trim(),
      port: imapPort,
      secure: form.imapSecure,
      username: (form.imapUsername || email).trim(),
      password,
    },
    smtp: {
      host: smtpHost.trim(),
      port: smtpPort,
      secure: form.smtpSecure,
      username: (form.smtpUsername || email).trim(),
      password: form.separateSmtpPassword ? form.smtpPassword : password,
    },
  }
}

interface ImapResult {
  ok: boolean
  error?: string
  checks?: { imap: ImapCheck; smtp: ImapCheck }
}

/** Tries the servers, and keeps the mailbox where the mode says so. Never throws. */
export async function connectImapAccount(
  mode: 'test' | 'save',
  { email, displayName, imap, smtp }: ImapConnectConfig,
): Promise<ImapResult> {
  try {
    const asked = { mode, email, display_name: displayName ?? null, imap, smtp }
    // The await keeps a rejected call inside this try. Returned without it, the promise would
    // reject past the catch.
    return await callFunction('postara-imap-connect', asked)
  } catch (error) {
    return { ok: false, error: (error as Error).message || 'Network error' }
  }
}

/**
 * The servers that an address most likely has: most providers call theirs by these names. People change what doesn't
 * fit, and the check says which of the two it is.
 */
export function guessServers(email: string): Pick<ImapForm, 'imapHost' | 'smtpHost'> | undefined {
  const domain = email.trim().toLowerCase().split('@')[1]
  // Asks for a dot and an ending of two or more letters, so "localhost" or a half-typed
  // "example.o" gets no guess.
  if (!domain || !/^[a-z0-9.-]+\.[a-z]{2,}$/.test(domain)) return undefined
  // gmail.com needs no entry in the table, as the pattern already gives imap.gmail.com and
  // smtp.gmail.com.
  return known[domain] ?? { imapHost: `imap.${domain}`, smtpHost: `smtp.${domain}` }
}

/**
 * Has to stand above the table, which calls it while the module loads.
 */
const at = (imapHost: string, smtpHost: string) => ({ imapHost, smtpHost })

/** Those that are called otherwise. */
const known: Partial<Record<string, Pick<ImapForm, 'imapHost' | 'smtpHost'>>> = {
  'googlemail.com': at('imap.gmail.com', 'smtp.gmail.com'),
  'outlook.com': at('outlook.office365.com', 'smtp-mail.outlook.com'),
  'hotmail.com': at('outlook.office365.com', 'smtp-mail.outlook.com'),
  'live.com': at('outlook.office365.com', 'smtp-mail.outlook.com'),
  'icloud.com': at('imap.mail.me.com', 'smtp.mail.me.com'),
  'me.com': at('imap.mail.me.com', 'smtp.mail.me.com'),
  'yahoo.com': at('imap.mail.yahoo.com', 'smtp.mail.yahoo.com'),
  'gmx.net': at('imap.gmx.net', 'mail.gmx.net'),
  'gmx.at': at('imap.gmx.net', 'mail.gmx.net'),
  'gmx.de': at('imap.gmx.net', 'mail.gmx.net'),
  'web.de': at('imap.web.de', 'smtp.web.de'),
}
