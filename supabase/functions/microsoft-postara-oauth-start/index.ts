import type { FunctionHost } from '../_shared/host.ts'
import { beginBoxSignIn, signInBody } from '../_shared/mail/box/beginBoxSignIn.ts'

export const body = signInBody

export default (request: Request, host: FunctionHost) => beginBoxSignIn(request, host, 'microsoft')
