/** Whoever likes gets an address there, so such a domain says nothing about a person. */
const consumerDomains = new Set([
  'aol.com',
  'fastmail.com',
  'gmail.com',
  'gmx.com',
  'gmx.de',
  'gmx.net',
  'googlemail.com',
  'hey.com',
  'hotmail.com',
  'hotmail.co.uk',
  'hotmail.fr',
  'icloud.com',
  'live.com',
  'mac.com',
  'mail.com',
  'mail.ru',
  'me.com',
  'msn.com',
  'orange.fr',
  'outlook.com',
  'pm.me',
  'proton.me',
  'protonmail.com',
  'qq.com',
  't-online.de',
  'web.de',
  'yahoo.co.uk',
  'yahoo.com',
  'yahoo.fr',
  'yandex.com',
  'yandex.ru',
  'ymail.com',
  'zoho.com',
  '163.com',
])

/** The domain that was meant, or what is wrong with it. A whole e-mail address gives its domain. */
export function validateWhitelistDomain(typed: string): { domain: string } | { error: string } {
  const text = typed.trim().toLowerCase()
  if (!text) return { error: 'Enter a domain' }
  const domain = text.slice(text.lastIndexOf('@') + 1).replace(/\/+$/, '')
  if (/\s/.test(domain)) return { error: "A domain can't contain spaces" }
  if (!domain.includes('.')) return { error: "That doesn't look like a domain" }
  if (!/^[a-z0-9][a-z0-9.-]*[a-z0-9]$/.test(domain)) return { error: 'Invalid domain characters' }
  if (domain.includes('..')) return { error: 'Invalid domain' }
  if (consumerDomains.has(domain))
    return {
      error: "Consumer email providers can't be whitelisted — invite people individually instead",
    }
  return { domain }
}
