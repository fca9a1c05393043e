/*
 * Measures how the helpdesk catches up after mails have piled up, and then how its answers go out.
 * A local mailbox and a local mail server stay up while the backend between them is killed and
 * started again on the same data. The tickets found in the first half are answered in the second,
 * so the order can't be changed. The closures read the current backend and client from shared
 * variables, which kill replaces.
 */
import { openMailboxServer } from '../../../tests/ground/mailboxServer.ts'
import { openMailServer } from '../../../tests/ground/mailServer.ts'
import type { Figure } from '../../bench.ts'
import { agentAt, agents, tickets, workspace } from './desk.ts'
import { startProcess } from './startProcess.ts'

const [mails, customers] = [1000, 300]
const pause = (time: number) => new Promise((done) => setTimeout(done, time))
/**
 * Takes a start from performance.now() and gives whole seconds: 12,400 ms become 12 s.
 */
const seconds = (from: number) => `${((performance.now() - from) / 1000).toFixed(0)} s`

/** What came while nobody was there becomes tickets, and each customer is answered; the backend is killed at both. */
export async function measureOutage(data: string): Promise<Figure[]> {
  const [server, mailbox] = await Promise.all([openMailServer(), openMailboxServer()])
  const env = { ...server.settings, ALLOW_LOCAL_CALLS: 'true', PAGE_URL: 'http://page.test' }
  let backend = await startProcess(data, env)
  let ann = await agentAt(backend)
  const must = async <T>(answer: PromiseLike<{ data: T; error: unknown }>) => {
    const { data: found, error } = await answer
    if (error) throw error
    return found as NonNullable<T>
  }
  // The new process has another address, so the client has to be made anew as well. Queries built
  // from ann before this still point to the old one.
  const kill = async () => {
    await backend.stop('SIGKILL')
    backend = await startProcess(data, env)
    ann = await agentAt(backend)
  }
  await must(
    ann.functions.invoke('assistra-mailbox', {
      body: {
        workspaceId: workspace,
        mailbox: {
          address: 'help@northwind.example',
          host: '127.0.0.1',
          port: Number(mailbox.settings.MAILBOX_PORT),
          username: 'help',
          password: 'secret',
        },
      },
    }),
  )
  // Each mail has its own Message-ID and subject, by which doubles can be told apart. The senders
  // repeat: mails 0, 300, 600 and 900 all come from zoe0.
  for (let n = 0; n < mails; n++) {
    mailbox.receive(
      `From: Zoe <zoe${n % customers}@x.example>\nMessage-ID: <${n}@x.example>\nSubject: Mail ${n}\n\nWhere is my order ${n}?\n`,
    )
  }
  // Builds a new query with the current client at each call. The filled tickets end at the number
  // tickets, so whatever lies above it came from these mails.
  const fresh = () =>
    ann
      .from('assistra_tickets')
      .select('id, subject, assignee_id')
      .gt('ticket_number', tickets)
      .order('ticket_number')
  const received = performance.now()
  let kills = 0
  let taken = await must(fresh().range(0, 999))
  while (taken.length < mails && performance.now() - received < 600_000) {
    // With 1,000 mails the backend is killed once more than 333 tickets are there, and again above
    // 666.
    if (kills < 2 && taken.length > (mails * (kills + 1)) / 3) {
      kills += 1
      await kill()
    }
    await pause(200)
    // If a poll fails, the list from the last good one is kept and the loop tries again.
    taken = (await fresh().range(0, 999)).data ?? taken
  }
  const inTickets = seconds(received)
  // There are 1,000 mails, so a ticket past the first thousand means that some mail made more than
  // one.
  const extra = (await must(fresh().range(1000, 1999))).length
  const shares = agents.map((id) => taken.filter(({ assignee_id }) => assignee_id === id).length)

  const answered = performance.now()
  // The messages that fillDesk wrote begin with Hello, so the pattern finds just the answers
  // inserted below.
  const deliveries = async () => {
    const { data } = await ann.from('assistra_messages').select('delivery').like('body', 'Answer %')
    return (data ?? []).map(({ delivery }) => delivery)
  }
  // The kill comes before the answer at index 150, when half of the 300 are written and some may
  // still be on their way.
  for (const [n, { id: ticket_id, assignee_id }] of taken.slice(0, customers).entries()) {
    if (n === customers / 2) await kill()
    // The agent is made in each round, so after the kill it has the new address. A ticket without
    // an assignee is answered by the default agent, as undefined selects the default parameter
    // where null would not.
    const agent = await agentAt(backend, assignee_id ?? undefined)
    const row = { workspace_id: workspace, ticket_id, body: `Answer ${n}.` }
    await must(agent.from('assistra_messages').insert(row))
  }
  let found = await deliveries()
  // Done when all answers are visible and none is waiting any more, or after ten minutes.
  while (found.length < customers || found.includes('waiting')) {
    if (performance.now() - answered > 600_000) break
    await pause(200)
    found = await deliveries()
  }
  const settled = seconds(answered)
  const to = server.letters.map((letter) => letter.to)
  // Counts everything that didn't end as sent, whatever other state it has.
  const uncertain = found.filter((delivery) => delivery !== 'sent').length
  // The backend goes first, so it isn't still talking to the two servers when they close.
  await backend.stop()
  await Promise.all([server.close(), mailbox.close()])
  return [
    {
      what: `${mails} mails after an outage, the backend killed ${kills} times`,
      measured: `${inTickets}, ${new Set(taken.map(({ subject }) => subject)).size} tickets, ${extra} twice, each agent has ${Math.min(...shares)} to ${Math.max(...shares)}`,
      promised: 'within 5 minutes, each once',
    },
    {
      what: `${customers} answers, the backend killed once`,
      measured: `${settled}, ${new Set(to).size} arrived, ${to.length - new Set(to).size} twice, ${uncertain} not known to have arrived`,
      promised: 'none twice, known within a minute of the kill',
    },
  ]
}
