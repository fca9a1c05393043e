import { supabase } from '#core/data/client.ts'
import { type BodyOf, callFunction } from '#core/data/functions.ts'
import { readFilled, readObject } from '#lib/read.ts'

interface PresignAnswers {
  upload: { uploadUrl: string; publicUrl: string; key: string }
  get: { signedUrl: string }
  delete: object
  download: { signedUrl: string }
  begin: { uploadId: string; key: string }
  part: { uploadUrl: string }
  parts: { parts: { number: number; size: number }[] | null }
  end: { publicUrl: string; key: string }
}

/** Asks the backend to sign addresses of stored files, as the person who is signed in now. */
export async function invokePresign<A extends keyof PresignAnswers>(
  action: A,
  fields: Omit<Extract<BodyOf<'s3-presign'>, { action: A }>, 'action'>,
): Promise<PresignAnswers[A]> {
  const { data } = await supabase.auth.getSession()
  if (!data.session?.access_token) {
    throw new Error('Not authenticated: please sign in to access storage.')
  }
  const body = { action, ...fields } as unknown as BodyOf<'s3-presign'>
  const answer = await callFunction('s3-presign', body).catch((error: Error) => {
    throw error.message ? error : new Error('S3 presign failed', { cause: error })
  })
  const failure = readFilled(readObject(answer).error)
  if (failure) throw new Error(failure)
  return answer as PresignAnswers[A]
}
