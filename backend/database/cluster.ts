/**
 * Runs a private PostgreSQL server for installations without DATABASE_URL. Its files are in the data folder. It listens
 * on a free port, and runs as an ordinary user even when root starts it.
 */
import { spawn } from 'node:child_process'
import { createHash, randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import {
  appendFile,
  chmod,
  chown,
  mkdir,
  mkdtemp,
  open,
  readFile,
  rm,
  stat,
  truncate,
  writeFile,
} from 'node:fs/promises'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import postgres, { type Sql } from 'postgres'
import { ordinaryUser, runProgram } from './programs.ts'

export interface Cluster {
  /** Connects as a user who may create databases and roles. */
  url: string
  stop(): Promise<void>
}

/** Saved as `postgres.json` in the data folder, for later starts and for `npm run psql`. */
interface ClusterRecord {
  folder: string
  /** The path of the data folder at the last start. */
  home?: string
  port: number
  password: string
}

const DATABASE = 'coaching'

/** Returns the PostgreSQL server of this data folder. Creates and starts it if needed. */
export async function localCluster(dataDir: string): Promise<Cluster> {
  const recordFile = join(dataDir, 'postgres.json')
  let record = await existingCluster(dataDir, recordFile)
  if (!record) {
    const folder = await reachableFolder(resolve(dataDir, 'postgres'))
    await rm(folder, { recursive: true, force: true }) // left by an interrupted first start
    record = { folder, home: dataDir, port: 0, password: randomBytes(18).toString('base64url') }
    await create(record)
  }
  const isStarted = await isRunning(record.folder)
  if (!isStarted) record.port = await freePort(record.port)
  await writeFile(recordFile, JSON.stringify(record), { mode: 0o600 })
  if (!isStarted) await start(record)
  await withConnection(record, async (sql) => {
    const found = await sql`select from pg_database where datname = ${DATABASE}`
    if (!found.length) await sql`create database ${sql(DATABASE)}`
  })
  const ending = new AbortController()
  const watch = keepRunning(record, ending.signal)
  return {
    url: `${clusterUrl(record)}?application_name=${OURS}${process.pid}`,
    async stop() {
      ending.abort()
      await watch
      if (!(await isInUse(record))) await stop(record.folder)
    },
  }
}

/** How often to check whether the server still runs, in ms. */
const LOOK_AGAIN = 1000

/** Starts the server again if it has died, for instance because the machine ran out of memory. */
async function keepRunning(record: ClusterRecord, ending: AbortSignal) {
  while (true) {
    await wait(LOOK_AGAIN, null, { signal: ending, ref: false }).catch(() => {})
    if (ending.aborted) return
    if (await hasProcess(record.folder)) continue
    console.error('PostgreSQL has stopped. Starting it again.')
    await start(record).catch((error) => console.error(error.message))
  }
}

async function hasProcess(folder: string): Promise<boolean> {
  const note = await readFile(join(folder, 'postmaster.pid'), 'utf8').catch(() => '')
  try {
    return process.kill(Number.parseInt(note, 10), 0)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM' // it belongs to another user
  }
}

/**
 * Returns the data folder's server, or null if it has none. The folder may have been renamed since the last start, or
 * be a copy of another folder that is still in use.
 */
async function existingCluster(dataDir: string, recordFile: string): Promise<ClusterRecord | null> {
  if (!existsSync(recordFile)) return null
  const record: ClusterRecord = JSON.parse(await readFile(recordFile, 'utf8'))
  const inside = resolve(dataDir, 'postgres')
  if (existsSync(join(inside, 'PG_VERSION'))) {
    await forgetOriginal(inside)
    return { ...record, folder: inside, home: dataDir }
  }
  const { folder, home = dataDir } = record
  const isCopy = home !== dataDir && existsSync(join(home, 'postgres.json'))
  return isCopy || !existsSync(join(folder, 'PG_VERSION')) ? null : { ...record, home: dataDir }
}

/** Deletes a pid file that was copied from a running server. PostgreSQL would take that server for the copy's own. */
async function forgetOriginal(folder: string) {
  const note = join(folder, 'postmaster.pid')
  const [, original = folder] = (await readFile(note, 'utf8').catch(() => '')).split('\n')
  const [theirs, ours] = await Promise.all(
    [join(original, 'postmaster.pid'), note].map((file) => stat(file).catch(() => null)),
  )
  if (theirs && ours && theirs.ino !== ours.ino) await rm(note)
}

/** Prefix of the connections' application name. The process id follows it. */
const OURS = 'coaching-'

/** Whether another process of this system uses the server, because it was started twice with one data folder. */
const isInUse = (record: ClusterRecord) =>
  withConnection(record, async (sql) => {
    const others = await sql`select from pg_stat_activity
      where starts_with(application_name, ${OURS}) and application_name <> ${OURS + process.pid}`
    return others.length > 0
  }).catch(() => false)

async function withConnection<T>(record: ClusterRecord, question: (sql: Sql) => Promise<T>): Promise<T> {
  const sql = postgres(clusterUrl(record, 'postgres'), { max: 1 })
  try {
    return await question(sql)
  } finally {
    await sql.end()
  }
}

/** Starts a server for one test run. Its files are deleted afterwards. */
export async function temporaryCluster(): Promise<Cluster & { restart(): Promise<void> }> {
  const parent = await mkdtemp(join(tmpdir(), 'coaching-test-'))
  await chmod(parent, 0o755)
  removeAfterwards(parent)
  const record = {
    folder: join(parent, 'postgres'),
    port: await freePort(),
    password: randomBytes(18).toString('base64url'),
  }
  await create(
    record,
    'fsync = off\nsynchronous_commit = off\nfull_page_writes = off\nautovacuum = off\nmax_connections = 300\n',
  )
  await start(record)
  return {
    url: clusterUrl(record, 'postgres'),
    async restart() {
      await stop(record.folder)
      await start(record)
    },
    async stop() {
      await stop(record.folder)
      await rm(parent, { recursive: true, force: true })
    },
  }
}

/** Starts a shell that waits until this process ends, then stops the server. So it works even if this one is killed. */
function removeAfterwards(parent: string) {
  const script = `while kill -0 $0; do sleep 1; done; kill -INT $(head -n 1 "$1/postgres/postmaster.pid"); sleep 1; rm -rf "$1"`
  const words = ['-c', script, String(process.pid), parent]
  spawn('sh', words, { detached: true, stdio: 'ignore' }).unref()
}

export const clusterUrl = (record: ClusterRecord, database = DATABASE) =>
  `postgres://postgres:${record.password}@127.0.0.1:${record.port}/${database}`

/** Returns the URL of another database on the same server. */
export function withDatabase(url: string, name: string): string {
  const address = new URL(url)
  address.pathname = `/${name}`
  return address.href
}

async function create(record: ClusterRecord, settings = '') {
  const user = await ordinaryUser()
  await mkdir(dirname(record.folder), { recursive: true }) // the server's user needs access to it
  await mkdir(record.folder, { recursive: true, mode: 0o700 })
  const passwordFile = `${record.folder}.password`
  await writeFile(passwordFile, record.password, { mode: 0o600 })
  if (user) {
    await chown(record.folder, user.uid, user.gid)
    await chown(passwordFile, user.uid, user.gid)
  }
  try {
    await runProgram('initdb', [
      ...['-D', record.folder, '-U', 'postgres', '-E', 'UTF8', '--locale=C.UTF-8'],
      ...['--auth=scram-sha-256', `--pwfile=${passwordFile}`],
    ])
  } finally {
    await rm(passwordFile, { force: true })
  }
  await appendFile(
    join(record.folder, 'postgresql.conf'),
    `listen_addresses = '127.0.0.1'\nunix_socket_directories = ''\ntimezone = 'UTC'\n${settings}`,
  )
}

async function start(record: ClusterRecord) {
  const log = join(record.folder, 'server.log')
  try {
    // The port may change between starts.
    await runProgram('pg_ctl', [
      '-D',
      record.folder,
      '-l',
      log,
      '-w',
      '-t',
      '60',
      '-o',
      `-p ${record.port}`,
      'start',
    ])
  } catch (error) {
    const tail = await readFile(log, 'utf8').then(
      (text) => text.trim().split('\n').slice(-5).join('\n'),
      () => '',
    )
    throw new Error(`PostgreSQL did not start.\n${tail || (error as Error).message}`)
  }
}

const LONGEST_LOG = 10 * 2 ** 20

/** Cuts a log over 10 MB down to its last 1 MB. Does nothing if DATABASE_URL names another server. */
export async function trimLog(dataDir: string): Promise<void> {
  const record = await readFile(join(dataDir, 'postgres.json'), 'utf8').catch(() => null)
  if (!record) return
  const log = join(JSON.parse(record).folder, 'server.log')
  const { size } = await stat(log).catch(() => ({ size: 0 }))
  if (size <= LONGEST_LOG) return
  const end = Buffer.alloc(LONGEST_LOG / 10)
  const file = await open(log)
  await file.read(end, 0, end.length, size - end.length).finally(() => file.close())
  // Truncates the file instead of replacing it, because PostgreSQL keeps it open and appends to it.
  await truncate(log)
  await appendFile(log, end)
}

async function stop(folder: string) {
  await runProgram('pg_ctl', ['-D', folder, '-m', 'fast', '-w', 'stop']).catch(() => {})
}

async function isRunning(folder: string) {
  return runProgram('pg_ctl', ['-D', folder, 'status']).then(
    () => true,
    () => false,
  )
}

/** Returns another folder if the server's user can't reach the wanted one, for example because it is in root's home. */
async function reachableFolder(wanted: string): Promise<string> {
  if (!(await ordinaryUser())) return wanted
  for (let folder = dirname(wanted); folder !== '/'; folder = dirname(folder)) {
    const open = existsSync(folder) ? ((await stat(folder)).mode & 0o001) === 1 : true
    if (!open)
      return `/var/lib/postgresql/coaching-${createHash('sha256').update(wanted).digest('hex').slice(0, 10)}`
  }
  return wanted
}

/** Returns the preferred port if it is free, else any free port. */
export function freePort(preferred = 0): Promise<number> {
  return new Promise((done, failed) => {
    const probe = createServer()
    probe.once('error', () => (preferred ? freePort().then(done, failed) : failed(new Error('no free port'))))
    probe.listen(preferred, '127.0.0.1', () => {
      const { port } = probe.address() as { port: number }
      probe.close(() => done(port))
    })
  })
}
