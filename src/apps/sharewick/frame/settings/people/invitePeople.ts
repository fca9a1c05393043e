import { callFunction } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import type { MemberRole } from '../access.ts'

/**
 * Invites an address with its level, or changes neither, and gives the link. `sent` is false without a mail
 * server: the link is then to be handed over.
 */
export const invite = (companyId: string, email: string, level: MemberRole) =>
  write({
    run: () =>
      callFunction('invite-to-workspace', {
        companyId,
        email,
        level,
      }),
    changes: ['workspace_invitations', 'sharewick_settings'],
    failure: false,
  })
