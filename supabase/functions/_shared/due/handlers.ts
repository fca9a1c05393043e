/*
 * Gathers the handlers of all apps into one table, so that a piece of due work is found by its
 * kind alone. The app files take only the type DueHandlers from here, and a type import is gone at
 * run time, so the circle between them and this module does no harm. Kinds share one namespace:
 * where two lists use the same key, the one spread later silently wins, which is why kinds carry a
 * prefix such as 'fiscora-' or 'gridmere-'. A new list takes effect only once it is both imported
 * and spread below.
 */
import type { FunctionHost } from '../host.ts'
import { assistraHandlers } from './assistra.ts'
import { bankingHandlers } from './banking.ts'
import { capitraHandlers } from './capitra.ts'
import { crewdenHandlers } from './crewden.ts'
import { daymarkHandlers } from './daymark.ts'
import { dealwrightHandlers } from './dealwright.ts'
import { deckoraHandlers } from './deckora.ts'
import { examoraHandlers } from './examora.ts'
import { fiscoraHandlers } from './fiscora.ts'
import { gatheronHandlers } from './gatheron.ts'
import { gridmereHandlers } from './gridmere.ts'
import { heraldoHandlers } from './heraldo.ts'
import { inksealHandlers } from './inkseal.ts'
import { inquiraHandlers } from './inquira.ts'
import { jurivaHandlers } from './juriva.ts'
import { ledgerHandlers } from './ledger.ts'
import { lendingHandlers } from './lending.ts'
import { mailHandlers } from './mail.ts'
import { offerlyHandlers } from './offerly.ts'
import { pactoraHandlers } from './pactora.ts'
import { patternlyHandlers } from './patternly.ts'
import { postaraHandlers } from './postara.ts'
import { purseloHandlers } from './purselo.ts'
import { reconciliationHandlers } from './reconciliation.ts'
import { sellingHandlers } from './selling.ts'
import { sharewickHandlers } from './sharewick.ts'
import { slatewellHandlers } from './slatewell.ts'
import { suiteHandlers } from './suite.ts'
import { suiteryHandlers } from './suitery.ts'
import { versaloHandlers } from './versalo.ts'
import { workstepHandlers } from './workstep.ts'

/** Does one piece of due work; when it throws, the work is tried again later. */
type DueHandler = (payload: unknown, host: FunctionHost) => Promise<void>

/**
 * The undefined makes callers check the result of a lookup, because a kind is a plain string and
 * may have no handler.
 */
export type DueHandlers = Record<string, DueHandler | undefined>

/** What `schedule_work` can be asked for, by kind. Each app lists its own in a file of its name. */
export const dueHandlers: DueHandlers = {
  ...suiteHandlers,
  ...mailHandlers,
  ...ledgerHandlers,
  ...sharewickHandlers,
  ...inksealHandlers,
  ...fiscoraHandlers,
  ...sellingHandlers,
  ...bankingHandlers,
  ...reconciliationHandlers,
  ...lendingHandlers,
  ...gridmereHandlers,
  ...heraldoHandlers,
  ...dealwrightHandlers,
  ...deckoraHandlers,
  ...suiteryHandlers,
  ...assistraHandlers,
  ...crewdenHandlers,
  ...workstepHandlers,
  ...offerlyHandlers,
  ...pactoraHandlers,
  ...patternlyHandlers,
  ...inquiraHandlers,
  ...postaraHandlers,
  ...slatewellHandlers,
  ...examoraHandlers,
  ...capitraHandlers,
  ...purseloHandlers,
  ...jurivaHandlers,
  ...daymarkHandlers,
  ...gatheronHandlers,
  ...versaloHandlers,
}
