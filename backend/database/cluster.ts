/**
 * A PostgreSQL server of our own, for those who did not name one in DATABASE_URL: kept in the data
 * folder, on a free port, owned by an ordinary user even when root starts it.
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
import postgres, { type Sql } from 'postgres'
import { ordinaryUser, runProgram } from './programs.ts'

export interface Cluster {
  /** Address of the server, with the rights to create databases and roles. */
  url: string
  stop(): Promise<void>
}

/** What a later start, and `npm run psql`, need to know of the server in a data folder. */
interface ClusterRecord {
  folder: string
  /** The data folder that it belongs to, as it was called at the last start. */
  home?: string
  port: number
  password: string
}

const DATABASE = 'coaching'

/** The server in this data folder: made when there is none, started when it does not run. */
export async function localCluster(dataDir: string): Promise<Cluster> {
  const recordFile = join(dataDir, 'postgres.json')
  let record = await existingCluster(dataDir, recordFile)
  if (!record) {
    const folder = await reachableFolder(resolve(dataDir, 'postgres'))
    await rm(folder, { recursive: true, force: true }) // left by a first start that did not end
    record = { folder, home: dataDir, port: 0, password: randomBytes(18).toString('base64url') }
    await create(record)
  }
  const isStarted = await isRunning(record.folder)
  if (!isStarted) record.port = await freePort(record.port)
  await writeFile(recordFile, JSON.stringify(record), { mode: 0o600 })
  if (!isStarted) await start(record)
  await asked(record, async (sql) => {
    const found = await sql`select from pg_database where datname = ${DATABASE}`
    if (!found.length) await sql`create database ${sql(DATABASE)}`
  })
  return {
    url: `${clusterUrl(record)}?application_name=${OURS}${process.pid}`,
    async stop() {
      if (!(await isInUse(record))) await stop(record.folder)
    },
  }
}

/** The data folder may have been renamed since the last start, or be the copy of another one that lives on. */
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

/** The note of a running server, copied along with its folder: that server would pass for the copy's own. */
async function forgetOriginal(folder: string) {
  const note = join(folder, 'postmaster.pid')
  const [, original = folder] = (await readFile(note, 'utf8').catch(() => '')).split('\n')
  const [theirs, ours] = await Promise.all(
    [join(original, 'postmaster.pid'), note].map((file) => stat(file).catch(() => null)),
  )
  if (theirs && ours && theirs.ino !== ours.ino) await rm(note)
}

/** Connections bear this name and the number of their process. */
const OURS = 'coaching-'

/** Whether another process of the system works with this server: somebody started it twice in one folder. */
const isInUse = (record: ClusterRecord) =>
  asked(record, async (sql) => {
    const others = await sql`select from pg_stat_activity
      where starts_with(application_name, ${OURS}) and application_name <> ${OURS + process.pid}`
    return others.length > 0
  }).catch(() => false)

async function asked<T>(record: ClusterRecord, question: (sql: Sql) => Promise<T>): Promise<T> {
  const sql = postgres(clusterUrl(record, 'postgres'), { max: 1 })
  try {
    return await question(sql)
  } finally {
    await sql.end()
  }
}

/** A server for one test run: nothing of it is left afterwards. */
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
    'fsync = off\nsynchronous_commit = off\nfull_page_writes = off\nmax_connections = 300\n',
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

/** Also when this process is interrupted or killed: a shell waits for its end, and then stops the server. */
function removeAfterwards(parent: string) {
  const script = `while kill -0 $0; do sleep 1; done; kill -INT $(head -n 1 "$1/postgres/postmaster.pid"); sleep 1; rm -rf "$1"`
  const words = ['-c', script, String(process.pid), parent]
  spawn('sh', words, { detached: true, stdio: 'ignore' }).unref()
}

export const clusterUrl = (record: ClusterRecord, database = DATABASE) =>
  `postgres://postgres:${record.password}@127.0.0.1:${record.port}/${database}`

/** The same server, another database. */
export function withDatabase(url: string, name: string): string {
  const address = new URL(url)
  address.pathname = `/${name}`
  return address.href
}

async function create(record: ClusterRecord, settings = '') {
  const user = await ordinaryUser()
  await mkdir(dirname(record.folder), { recursive: true }) // must let the server's user through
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
    // The port may change from one start to the next. Settings of older folders name a library that may be missing.
    await runProgram('pg_ctl', [
      ...[
        '-D',
        record.folder,
        '-l',
        log,
        '-w',
        '-t',
        '60',
        '-o',
        `-p ${record.port} -c shared_preload_libraries=`,
        'start',
      ],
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

/** Keeps the last tenth of a log that has grown long. Does nothing where DATABASE_URL names another server. */
export async function trimLog(dataDir: string): Promise<void> {
  const record = await readFile(join(dataDir, 'postgres.json'), 'utf8').catch(() => null)
  if (!record) return
  const log = join(JSON.parse(record).folder, 'server.log')
  const { size } = await stat(log).catch(() => ({ size: 0 }))
  if (size <= LONGEST_LOG) return
  const end = Buffer.alloc(LONGEST_LOG / 10)
  const file = await open(log)
  await file.read(end, 0, end.length, size - end.length).finally(() => file.close())
  // PostgreSQL appends to the file that it has opened, so this must stay the same one.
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

/** Root's home is closed to the user who runs the server; then its folder lies beside the system's own databases. */
async function reachableFolder(wanted: string): Promise<string> {
  if (!(await ordinaryUser())) return wanted
  for (let folder = dirname(wanted); folder !== '/'; folder = dirname(folder)) {
    const open = existsSync(folder) ? ((await stat(folder)).mode & 0o001) === 1 : true
    if (!open)
      return `/var/lib/postgresql/coaching-${createHash('sha256').update(wanted).digest('hex').slice(0, 10)}`
  }
  return wanted
}

/** The preferred port when it is free, else any. */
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
