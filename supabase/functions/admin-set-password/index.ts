/*
 * Replaces the password of an account for an administrator, notes who did it and writes to the
 * owner. The rights are checked first, and the database prepares the account before the password
 * changes. The note and the letter follow only once the change went through. A letter that can't
 * be sent doesn't fail the request: the page learns of it from isTold.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { type FunctionHost, requiredEnv } from '../_shared/host.ts'
import { letter } from '../_shared/mail/letter.ts'
import { productName } from '../_shared/mail/productName.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { callerAddress } from '../_shared/rights/callerAddress.ts'
import { superAdmin } from '../_shared/rights/superAdmin.ts'

export const body = z.object({ userId: z.uuid(), password: z.string().min(1).max(1000) })

/** Gives someone a new password. They hear of it, since whoever chose it can sign in as them. */
export default async function adminSetPassword(request: Request, host: FunctionHost) {
  const { user } = await superAdmin(request, host)
  const { userId, password } = await readBody(request, body)
  const db = asService(host)
  if (userId !== user.id) dataOf(await db.rpc('prepare_set_password', { p_user_id: userId }))
  const { data, error } = await db.auth.admin.updateUserById(userId, { password })
  // The auth client hands its error back instead of throwing. Without this check, a change that
  // was turned down would still be noted and announced.
  if (error) throw new Refusal(422, 'refused', error.message)
  dataOf(
    await db.rpc('note_set_password', {
      p_admin_id: user.id,
      p_user_id: userId,
      p_address: callerAddress(request),
    }),
  )
  // Whoever changes their own password knows of it already, so no letter goes out and they count
  // as told.
  if (userId === user.id) return reply({ isTold: true })
  const product = productName(host)
  const mail =
    data.user.email &&
    letter({
      from: product,
      to: data.user.email,
      subject: 'Your password was changed',
      heading: 'You have a new password',
      paragraphs: [
        `An administrator of ${product} has given your account a new password. You were signed out everywhere.`,
        'Sign in with the new password and choose one that only you know.',
      ],
      button: { label: 'Sign in', link: `${requiredEnv(host, 'PAGE_URL')}/auth` },
      note: "If you didn't ask for this, talk to whoever looks after the system.",
    })
  // Without a letter, whoever chose the password has to tell them.
  const isTold =
    mail && (await host.sendMail({ event: 'password_set', ...mail }).catch(() => false))
  // An account without an address and a sending that failed both end as false here.
  return reply({ isTold: Boolean(isTold) })
}
