import { type JsonRequest, openJsonServer } from './jsonServer.ts'

export interface OutlookEvent {
  id: string
  subject: string
  bodyPreview: string
  body?: { content: string }
  start: { dateTime: string }
  end: { dateTime: string }
  sensitivity?: string
  isCancelled?: boolean
  organizer?: { emailAddress: { address: string } }
  attendees: { emailAddress: { address: string } }[]
}

const claims = (email: string) =>
  `x.${Buffer.from(JSON.stringify({ email })).toString('base64url')}.x`

/** Somebody's calendar and address book, and the place where they sign in. Codes are mail addresses. */
export async function openOutlookServer() {
  const events: OutlookEvent[] = []
  const contacts: object[] = []
  /** Whatever would have changed something, or mailed somebody. */
  const changes: Pick<JsonRequest, 'method' | 'path'>[] = []
  const server = await openJsonServer(({ method, path: encoded, text }) => {
    const path = decodeURIComponent(encoded)
    if (path.endsWith('/token')) {
      const code = new URLSearchParams(text).get('code') ?? ''
      return {
        access_token: 'a key',
        refresh_token: 'another',
        expires_in: 3600,
        id_token: claims(code),
      }
    }
    if (method === 'GET') {
      if (path.endsWith('/calendarView')) return { value: events }
      if (path.endsWith('/contacts')) return { value: contacts }
      return events.find(({ id }) => path.endsWith(id))
    }
    changes.push({ method, path })
    const body = JSON.parse(text)
    const event = {
      id: `event ${events.length + 1}`,
      bodyPreview: '',
      attendees: [],
      ...events.find(({ id }) => path.endsWith(id)),
      ...body,
      ...(body.body && { bodyPreview: body.body.content.slice(0, 255) }),
    }
    if (method === 'POST') events.push(event)
    else Object.assign(events.find(({ id }) => id === event.id) ?? {}, event)
    return event
  })
  return {
    ...server,
    events,
    contacts,
    changes,
    settings: {
      MICROSOFT_CLIENT_ID: 'client',
      MICROSOFT_LOGIN_SERVER: server.url,
      MICROSOFT_GRAPH_SERVER: server.url,
      ALLOW_LOCAL_CALLS: 'true',
    },
  }
}
