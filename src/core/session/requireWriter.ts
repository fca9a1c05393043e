import { supabase } from '#core/data/client.ts'

/**
 * Throws unless this person is still signed in. For what is stored later than it was typed: a request
 * carries the rights, and the name, of whoever is signed in when it leaves.
 */
export async function requireWriter(userId: string): Promise<void> {
  const { data } = await supabase.auth.getSession()
  if (data.session?.user.id !== userId) throw new Error('Sign in again to store this.')
}
