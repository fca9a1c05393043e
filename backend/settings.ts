import { randomBytes } from 'node:crypto'
import { chmod, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { parseEnv } from 'node:util'
import { writePrivately } from './dataFolder.ts'

export type Settings = Record<string, string | undefined>

const template = () => `# Settings of this backend, read when it starts. Keep them to yourself.

# Signs sessions and links. Changing it signs everyone out.
SECRET=${randomBytes(48).toString('base64url')}

# The name or address by which colleagues in the house reach this machine, such as 192.168.1.20. Without it, nobody
# but this machine is answered.
# HOUSE_ADDRESS=

# Where people outside find the page and the backend, when they aren't on this machine.
# PAGE_URL=https://equity.example.com
# BACKEND_URL=https://equity.example.com
# TRUST_PROXY=true

# Other web pages that may use this backend, with commas between them.
# ALLOWED_ORIGINS=https://www.example.com

# Mail. Without a server each message is kept as a file in the folder "mail".
# SMTP_HOST=smtp.example.com
# SMTP_PORT=465
# SMTP_USER=
# SMTP_PASSWORD=
# MAIL_FROM=Example Ltd <office@example.com>
# The most that this server takes in an hour, newsletters included.
# MAIL_PER_HOUR=
# How many people outside a workspace it may write to in a day. Without it: 50 on its first days, and more with its age.
# The newsletters of whoever set up this server have no such limit then.
# MAIL_PEOPLE_PER_DAY=

# A mailbox (IMAP) for what can't be delivered and for people who unsubscribe by mail. Without it, addresses that
# turn out not to exist later on stay unknown.
# MAILBOX_HOST=imap.example.com
# MAILBOX_PORT=993
# MAILBOX_USER=returns@example.com
# MAILBOX_PASSWORD=
# MAILBOX_ADDRESS=returns@example.com

# Who answers what the domains of newsletters publish. Without it, the machine's own name server.
# DNS_SERVER=192.0.2.1

# New accounts confirm their address by mail. On by itself when there is a mail server.
# CONFIRM_EMAIL=true

# AI: any service that speaks the usual chat-completions form.
# AI_BASE_URL=https://api.example.com/v1
# AI_API_KEY=
# One model or several, with commas between them. People can choose; the first does everything else.
# AI_MODEL=
# Their prices in US dollars for a million tokens, in the same order, by which everyone's monthly budget is
# counted. 0 for a model of your own; without a price a high one counts.
# AI_INPUT_PRICE=
# AI_OUTPUT_PRICE=

# DocuSign, beside the e-signature app of the house: an integration key with its RSA key (in one line, with
# \\n for each break), and the user in whose name documents go out.
# DOCUSIGN_INTEGRATION_KEY=
# DOCUSIGN_USER_ID=
# DOCUSIGN_PRIVATE_KEY=
# DOCUSIGN_SERVER=account.docusign.com

# Notion, whose token each workspace sets for itself. Another address is only for trying things out.
# NOTION_SERVER=https://api.notion.com

# Outlook calendars and contacts, for people who connect theirs: an app registration with Microsoft whose redirect
# address is <this backend>/functions/v1/account-return. Other addresses are only for trying things out.
# MICROSOFT_CLIENT_ID=
# MICROSOFT_CLIENT_SECRET=
# MICROSOFT_LOGIN_SERVER=https://login.microsoftonline.com/common
# MICROSOFT_GRAPH_SERVER=https://graph.microsoft.com/v1.0

# Google mailboxes and calendars, in the same way: an OAuth client of the kind "web application".
# GOOGLE_CLIENT_ID=
# GOOGLE_CLIENT_SECRET=

# Video calls at Zoom for booked meetings, by an OAuth app with the same redirect address.
# ZOOM_CLIENT_ID=
# ZOOM_CLIENT_SECRET=

# Pipedrive, whose token each workspace sets for its import. Another address is only for trying things out.
# PIPEDRIVE_SERVER=https://api.pipedrive.com

# Exchange rates: any service that answers /v6/latest/EUR with the rates of a day.
# EXCHANGE_RATE_SERVER=https://open.er-api.com

# Bank feeds: an account with GoCardless Bank Account Data. Without it, statements come as files.
# BANK_FEED_SECRET_ID=
# BANK_FEED_SECRET_KEY=
# BANK_FEED_SERVER=https://bankaccountdata.gocardless.com

# Where shipments are, asked of their carriers through an account at EasyPost.
# EASYPOST_API_KEY=
# EASYPOST_SERVER=https://api.easypost.com

# Payments for templates that workspaces sell each other, through an account at Stripe with Connect. Its messages may go to
# <this backend>/functions/v1/patternly-payment-event; without them, payments are asked after. Without a key, templates are free.
# STRIPE_SECRET_KEY=
# STRIPE_SERVER=https://api.stripe.com

# Logos of other companies. With a key from Brandfetch, their colours and logos by domain; with one from Logo.dev,
# logos in one size. Without them, the encyclopedia and the icons of websites serve. Their addresses can be changed, too.
# BRANDFETCH_API_KEY=
# BRANDFETCH_SERVER=https://api.brandfetch.io
# LOGO_DEV_KEY=
# LOGO_DEV_SERVER=https://img.logo.dev
# WIKIPEDIA_SERVER=https://en.wikipedia.org
# FAVICON_SERVER=https://www.google.com
# FAVICON_V2_SERVER=https://t0.gstatic.com
# LOGOKIT_SERVER=https://img.logokit.com
# SITE_ICON_SERVER=https://icons.duckduckgo.com

# Moving pictures for slides, found at Klipy. Without a key, people bring their own.
# KLIPY_API_KEY=
# KLIPY_API_URL=https://api.klipy.com/v2

# Icons beyond the 50,000 that come along: any service that speaks as Iconify's does.
# ICON_SERVER=https://api.iconify.design

# Files. Kept in this folder, unless an S3-compatible store is given.
# STORAGE_URL=https://store.example.com/bucket
# STORAGE_REGION=
# STORAGE_KEY_ID=
# STORAGE_SECRET=

# Lets people's own integrations reach this machine and its network.
# ALLOW_LOCAL_CALLS=true
`

/** The settings kept in the data folder, made on the first start; the environment comes first. */
export async function readSettings(
  folder: string | undefined,
  env: Settings,
): Promise<Settings & { SECRET: string }> {
  const text = folder ? await settingsFile(join(folder, 'settings.env')) : template()
  const settings = { ...parseEnv(text), ...env }
  if (!settings.SECRET || settings.SECRET.length < 32) {
    throw new Error('The setting SECRET needs at least 32 characters.')
  }
  return { ...settings, SECRET: settings.SECRET }
}

async function settingsFile(file: string): Promise<string> {
  try {
    const text = await readFile(file, 'utf8')
    await chmod(file, 0o600)
    return text
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    const text = template()
    await writePrivately(file, text)
    return text
  }
}
