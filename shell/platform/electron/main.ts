import { explainFailure } from '../../explainFailure.ts'
import { startShell } from '../../main.ts'
import { electronPlatform } from './platform.ts'

startShell(electronPlatform).catch((error) => electronPlatform.fail(explainFailure(error)))
