import { explainFailure } from '../../explainFailure.ts'
import { startShell } from '../../main.ts'
import { createChromiumPlatform } from './platform.ts'

// A link that starts this program brings no settings along: it shows the built page.
if (!process.env.ORVANE_DEV_SERVER_URL) process.env.ORVANE_DESKTOP_PREVIEW = 'true'

const platform = createChromiumPlatform()
startShell(platform).catch((error) => platform.fail(explainFailure(error)))
