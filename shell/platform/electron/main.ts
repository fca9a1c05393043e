import { startShell } from '../../main.ts'
import { electronPlatform } from './platform.ts'

startShell(electronPlatform).catch((error) => electronPlatform.fail(error.message))
