/**
 * Lists the calls of the REST API and derives the permission that a key needs for each. An
 * endpoint carries only read or write, and scopeOf adds the area from its path, so the result must
 * be one of the names listed here. The transactional call is kept apart from the catalog and
 * joined to it in restEndpoints.
 */
export const apiKeyScopes = [
  'transactional:send',
  'subscribers:read',
  'subscribers:write',
  'campaigns:read',
  'campaigns:write',
  'webhooks:manage',
] as const

/**
 * The method and path together name a call, as in the keys of restBodies. The scope is only half
 * of a permission: the area before the colon comes from the path.
 */
export interface RestEndpoint {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  path: string
  description: string
  scope: 'read' | 'write'
}

/** What programs can call with a key, each below the function's address. */
export const restEndpointCatalog: readonly RestEndpoint[] = [
  { method: 'GET', path: '/v1/campaigns', description: 'List all campaigns', scope: 'read' },
  { method: 'POST', path: '/v1/campaigns', description: 'Create a new campaign', scope: 'write' },
  { method: 'GET', path: '/v1/campaigns/:id', description: 'Get campaign details', scope: 'read' },
  { method: 'PUT', path: '/v1/campaigns/:id', description: 'Update a campaign', scope: 'write' },
  {
    method: 'POST',
    path: '/v1/campaigns/:id/send',
    description: 'Send a campaign',
    scope: 'write',
  },
  { method: 'GET', path: '/v1/subscribers', description: 'List subscribers', scope: 'read' },
  { method: 'POST', path: '/v1/subscribers', description: 'Add a subscriber', scope: 'write' },
  {
    method: 'DELETE',
    path: '/v1/subscribers/:id',
    description: 'Remove a subscriber',
    scope: 'write',
  },
  { method: 'GET', path: '/v1/audiences', description: 'List audiences', scope: 'read' },
  {
    method: 'GET',
    path: '/v1/analytics/campaigns/:id',
    description: 'Campaign analytics',
    scope: 'read',
  },
  { method: 'POST', path: '/v1/events', description: 'Track custom event', scope: 'write' },
]

/** Receipts and the like, for the keys that may do nothing else. */
export const transactionalEndpoint: RestEndpoint = {
  method: 'POST',
  path: '/v1/transactional',
  description: 'Send a transactional email',
  scope: 'write',
}

/**
 * The transactional call comes last, after the catalog in its own order.
 */
export const restEndpoints = [...restEndpointCatalog, transactionalEndpoint]

/** What a key must be allowed: campaigns include their analytics, subscribers include audiences and events. */
export function scopeOf({ path, scope }: RestEndpoint): (typeof apiKeyScopes)[number] {
  // This has to come first: the path has no /campaigns in it, so the line below would ask for
  // subscribers:write instead.
  if (path === '/v1/transactional') return 'transactional:send'
  // The match may be anywhere in the path, so /v1/analytics/campaigns/:id needs campaigns:read.
  // Whatever doesn't match counts as subscribers: /v1/events needs subscribers:write, and a new
  // kind of path would land there too.
  return /\/campaigns/.test(path) ? `campaigns:${scope}` : `subscribers:${scope}`
}
