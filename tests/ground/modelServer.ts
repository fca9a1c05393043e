import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'

interface Answer {
  text?: string
  tool?: { name: string; input: object }
  /** Milliseconds between two words. */
  pace?: number
}

/** A service on this machine in the place of a model: it knows its answers by a word of the question. */
export async function openModelServer(answers: Record<string, Answer>) {
  /** The messages of each question. */
  const asked: { role: string; content: unknown }[][] = []
  const server = createServer(async (request, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk as Buffer)
    const { messages, stream } = JSON.parse(Buffer.concat(chunks).toString())
    asked.push(messages)
    const question = JSON.stringify(messages.at(-1))
    const [, answer = { text: 'Yes.' }] =
      Object.entries(answers).find(([word]) => question.includes(word)) ?? []
    const { text = '', tool, pace = 5 } = answer
    const usage = { prompt_tokens: 1000, completion_tokens: 100 }
    if (!stream) {
      response.setHeader('content-type', 'application/json')
      const choices = [{ message: { content: text }, finish_reason: 'stop' }]
      response.end(JSON.stringify({ choices, usage }))
      return
    }
    response.setHeader('content-type', 'text/event-stream')
    const send = (value: object) => response.write(`data: ${JSON.stringify(value)}\n\n`)
    for (const content of text.match(/\S+\s*/g) ?? []) {
      if (response.destroyed) return
      send({ choices: [{ delta: { content } }] })
      await pause(pace)
    }
    if (tool) {
      const called = { name: tool.name, arguments: JSON.stringify(tool.input) }
      send({ choices: [{ delta: { tool_calls: [{ index: 0, id: 'call-1', function: called }] } }] })
    }
    send({ choices: [{ delta: {}, finish_reason: tool ? 'tool_calls' : 'stop' }] })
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
