/** The server process of `npm run dev`. Exits when the process that started it disconnects or ends. */
import { type Server, startServer } from '../backend/server.ts'
import { prepareDatabase, printFailure, settingsAtStart } from './prepare.ts'

let server: Server | undefined
process.once('disconnect', async () => {
  await server?.stop()
  process.exit()
})

const settings = settingsAtStart()
try {
  await prepareDatabase(settings)
  server = await startServer(settings)
  if (process.connected) process.send!('started')
} catch (error) {
  printFailure(error)
  process.exit(1)
}
