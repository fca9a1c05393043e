/*
 * Takes one program call from its key to the database. The key is opened first, then the body is
 * read as JSON, and the action it names picks the schema in `apiActions` that checks the other
 * fields. Action, permission and fields are checked in that order inside `loggedCall`, and only
 * then does `dealwright_act` run. The reply holds its result and, where there are some, the
 * ignored fields.
 */
import { type ApiAction, apiActions } from '#lib/deals/apiActions.ts'
import { companyIdFromName } from '#lib/deals/names.ts'
import { type JsonObject, readObject, readText } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { loggedCall, openProgramKey } from '../_shared/deals/programKey.ts'
import { ignoredFields } from '../_shared/ignoredFields.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { bearer } from '../_shared/rights/caller.ts'

const mostBytes = 200_000

/**
 * The CRM for programs with a key: POST {"action": "create_deal", …}. What a call may ask for stands in
 * `apiActions`; it does what a press does, rules and webhooks included.
 */
export default openToOutsiders(async (request, host) => {
  if (request.method !== 'POST') throw new Refusal(405, 'not_allowed', 'Use POST.')
  const key = await openProgramKey(host, bearer(request) ?? request.headers.get('x-api-key') ?? '')
  const text = await request.text()
  let asked: JsonObject = {}
  try {
    asked = readObject(text.length > mostBytes ? undefined : JSON.parse(text))
  } catch {
    // Refused below, for want of an action.
  }
  const action = readText(asked.action, '')
  const answer = await loggedCall(host, key, action, async () => {
    // Looks at own keys only: a plain lookup would also find inherited names such as "toString"
    // and take them for actions.
    if (!Object.hasOwn(apiActions, action)) {
      const names = Object.keys(apiActions).join(', ')
      throw new Refusal(400, 'invalid_request', `"action" must be one of ${names}.`)
    }
    if (!key.permissions.includes(action)) {
      throw new Refusal(403, 'forbidden', `This key may not ${action}.`)
    }
    const read = apiActions[action as ApiAction].safeParse(asked)
    if (!read.success) {
      const [issue] = read.error.issues
      throw new Refusal(422, 'invalid', `${issue?.path.join('.')}: ${issue?.message}`)
    }
    // `company_name` wins over `company`. The id worked out from it stands after the spread below,
    // so it also replaces a `company_id` among the parsed fields.
    const { company_name, company } = read.data as Record<string, string | undefined>
    const { data, error } = await asService(host).rpc('dealwright_act', {
      p_key_id: key.id,
      p_action: action,
      p_body: { ...read.data, company_id: companyIdFromName(company_name ?? company) ?? null },
    })
    if (error) throw databaseRefusal(error)
    return readObject(data)
  })
  const { action: _, ...fields } = asked
  const ignored = ignoredFields(fields, apiActions[action as ApiAction].parse(fields))
  // With nothing ignored the length is 0, and spreading 0 adds no key, so `ignored` is then absent
  // rather than an empty list.
  return reply({ success: true, data: answer, ...(ignored.length && { ignored }) })
})
