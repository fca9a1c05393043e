import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'

interface Answer {
  text?: string
  tool?: { name: string; input: object }
  /** Milliseconds between two words. */
  pace?: number
  /** What happens while the model thinks, such as somebody writing on the same page. */
  meanwhile?: () => unknown
  /** "cut": it ran out of room. "broken": the connection ends halfway. "never": nothing comes. */
  ends?: 'cut' | 'broken' | 'never'
  /** In place of an answer: 429 from a busy service, 401 for a refused key. */
  status?: number
}

/**
 * A service on this machine in the place of a model: it knows its answers by a word of the question. Of
 * several for one word, each is given once, and the last one from then on.
 */
export async function openModelServer(answers: Record<string, Answer | Answer[]>) {
  /** The messages of each question. */
  const asked: { role: string; content: unknown }[][] = []
  const server = createServer(async (request, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const { messages, stream } = JSON.parse(Buffer.concat(chunks).toString())
    asked.push(messages)
    const question = JSON.stringify(messages.at(-1))
    const [, known = { text: 'Yes.' }] =
      Object.entries(answers).find(([word]) => question.includes(word)) ?? []
    const answer = Array.isArray(known) ? (known.length > 1 ? known.shift()! : known[0]!) : known
    const { text = '', tool, pace = 5, ends, status } = answer
    const usage = { prompt_tokens: 1000, completion_tokens: 100 }
    await answer.meanwhile?.()
    if (ends === 'never') return
    if (status) {
      response.writeHead(status, { 'content-type': 'application/json' })
      response.end(JSON.stringify({ error: { message: `Refused with ${status}` } }))
      return
    }
    const finish_reason = ends === 'cut' ? 'length' : tool ? 'tool_calls' : 'stop'
    if (!stream) {
      response.setHeader('content-type', 'application/json')
      const body = JSON.stringify({
        choices: [{ message: { content: text }, finish_reason }],
        usage,
      })
      response.end(ends === 'broken' ? body.slice(0, body.length / 2) : body)
      return
    }
    response.setHeader('content-type', 'text/event-stream')
    const send = (value: object) => response.write(`data: ${JSON.stringify(value)}\n\n`)
    for (const content of text.match(/\S+\s*/g) ?? []) {
      if (response.destroyed) return
      send({ choices: [{ delta: { content } }] })
      await pause(pace)
    }
    if (ends === 'broken') {
      response.destroy()
      return
    }
    if (tool) {
      const called = { name: tool.name, arguments: JSON.stringify(tool.input) }
      send({ choices: [{ delta: { tool_calls: [{ index: 0, id: 'call-1', function: called }] } }] })
    }
    send({ choices: [{ delta: {}, finish_reason }] })
    send({ choices: [], usage })
    response.end('data: [DONE]\n\n')
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const { port } = server.address() as AddressInfo
  return {
    url: `http://127.0.0.1:${port}/v1`,
    asked,
    answers,
    close: () => {
      server.closeAllConnections()
      server.close()
    },
  }
}
