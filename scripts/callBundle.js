/** Run by `checkNewsletter.ts` in Deno: calls one function as a hosted project does, and says what that took. */
import process from 'node:process'

const [file] = Deno.args
const unfinished = []
globalThis.EdgeRuntime = { waitUntil: (work) => unfinished.push(work) }
let serve
Deno.serve = (handler) => {
  serve = handler
}
await import(`file://${file}`)
const key = Deno.env.get('SUPABASE_SERVICE_ROLE_KEY')
const headers = { authorization: `Bearer ${key}`, apikey: key }
const answer = await serve(new Request('http://127.0.0.1/', { method: 'POST', headers }))
const body = await answer.text()
await Promise.all(unfinished)
const { user, system } = process.cpuUsage()
console.log(JSON.stringify({ status: answer.status, body, time: (user + system) / 1000 }))
Deno.exit(0)
