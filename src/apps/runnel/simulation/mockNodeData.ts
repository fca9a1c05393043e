/*
 * Makes up the input or output of a node from its type, using the node's own config where it has
 * something to say. Triggers are dealt with first, by their prefix; then come the known types by
 * exact name, and others get a general answer. Nothing is sent or stored.
 */
import { isTrigger } from '../model/workflow.ts'

type Data = Record<string, unknown>

/** Made-up data of a node, so that people see what it would get and give. */
export function mockNodeData(
  type: string,
  side: 'input' | 'output',
  config: Record<string, string>,
  random = Math.random,
): Data {
  // Takes six characters of base 36 after the "0." and fills up short ones: 0.5 is "0.i" in base
  // 36, which gives "i00000".
  const id = (start: string) => start + random().toString(36).slice(2, 8).padEnd(6, '0')
  const now = new Date().toISOString()
  const records = [
    { id: 1, name: 'Item A' },
    { id: 2, name: 'Item B' },
  ]
  // Both sides are built before one is picked, so an id in the output draws from random even when
  // the input is asked for.
  const pick = (input: Data, output: Data) => (side === 'input' ? input : output)
  if (isTrigger({ type })) {
    return pick(
      { event: 'triggered', timestamp: now, source: type.slice('trigger-'.length) },
      { payload: { id: id('evt_'), data: { key: 'value' } } },
    )
  }
  switch (type) {
    case 'action-send-email':
      // With || an emptied field falls back on the example too, not just a missing one.
      return pick(
        {
          to: config.to || 'someone@example.com',
          subject: config.subject || 'Test',
          body: config.body || 'Hello',
        },
        { messageId: id('msg_'), status: 'sent', delivered: true },
      )
    case 'action-http-request':
      return pick(
        {
          method: config.method || 'GET',
          url: config.url || 'https://api.example.com/items',
          headers: { 'Content-Type': 'application/json' },
        },
        {
          status: 200,
          body: { success: true, items: [{ id: 1 }] },
          headers: { 'x-request-id': 'req_abc' },
        },
      )
    case 'action-create-task':
      return pick({ data: 'mock_input', node: type }, { taskId: id('task_'), created: true })
    case 'action-filter':
      return pick(
        { records, condition: config.condition || 'true' },
        { filtered: records.slice(0, 1), count: 1 },
      )
    case 'logic-condition':
      return pick(
        { value: config.condition || 'x > 0', context: { x: 42 } },
        { result: true, branch: 'true' },
      )
    default:
      return pick({ data: 'mock_input', node: type }, { result: 'success', processedAt: now })
  }
}
