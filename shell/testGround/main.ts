/** The shell as `npm start` runs it, with the test's page in place of the built one. */
import { explainFailure } from '../explainFailure.ts'
import { startShell } from '../main.ts'
import { createChromiumPlatform } from '../platform/chromium/platform.ts'

const platform = { ...createChromiumPlatform(), root: process.env.TEST_ROOT ?? '' }
startShell(platform).catch((error) => platform.fail(explainFailure(error)))
