import { mailServer } from './smtp.ts'

/** Whether letters can leave this server, and what stops them. */
export async function mailState(env: (name: string) => string | undefined) {
  const server = mailServer(env)
  if (!server) return { status: 'missing', detail: '' }
  return await server.check().then(
    () => ({ status: 'connected', detail: 'The mail server answers.' }),
    (error: Error) => ({ status: 'failing', detail: error.message }),
  )
}
