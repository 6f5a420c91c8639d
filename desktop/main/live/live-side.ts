import { join } from 'node:path';
import type { Language } from '../../../common/bridge.ts';
import { errorMessage } from '../../../common/error-message.ts';
import type { LiveEvent } from '../../../common/live/live.ts';
import { packageVersion } from '../../../common/node/shipped-files.ts';
import { LiveService } from '../../live/live-service.ts';
import { OverlayServer } from '../../live/widgets/overlay-server.ts';
import type { Shell, ShellWindow } from '../../shell/shell.ts';
import { backupOperation } from '../backup/backup-operation.ts';
import { DailyBackup } from '../backup/daily-backup.ts';
import { isOnAir } from '../backup/on-air.ts';
import type { Connections } from '../connection/connections.ts';
import type { LiveOperations } from '../operations.ts';
import { centredSquare } from '../pictures.ts';
import { assertNamedRoomOpen, assertSelectedRoomOpen } from '../rooms/library-view.ts';
import { extrasOperations } from './extras-operations.ts';
import { formatOperations } from './format-operations.ts';
import { giftListLanguage, liveOperations } from './live-operations.ts';
import { fullDisk, losses } from './losses.ts';
import { packOperations } from './pack-operations.ts';
import { publicLinks, publicWidgetOperations, startCloudUplink } from './public-widgets.ts';
import { Uplinks } from './uplinks.ts';

export interface LiveSideOptions {
  profileDir: string;
  documentsDir: string;
  shell: Shell;
  connections: Connections;
  language: Language;
  /** Where the PC's own reports lie now, when they were damaged. */
  damagedReports: string | undefined;
  /** Tells the main window. */
  send(event: LiveEvent): void;
  saveFile: ShellWindow['saveFile'];
  pickFiles: ShellWindow['pickFiles'];
  pickFolder: ShellWindow['pickFolder'];
}

/** The live service with all that belongs to it, as far as the start and the end of the app are concerned. */
export interface LiveSide {
  readonly operations: LiveOperations;
  close(): Promise<void>;
}

export async function startLiveSide({
  profileDir,
  documentsDir,
  shell,
  connections,
  language,
  damagedReports,
  send,
  saveFile,
  pickFiles,
  pickFolder,
}: LiveSideOptions): Promise<LiveSide> {
  const live = new LiveService({
    dir: join(profileDir, 'live'),
    protect: shell.secrets,
    pictureToPng: (picture) => centredSquare(picture, 160).catch(() => null),
  });
  live.on('gift', (cue) => send({ kind: 'gift', ...cue }));
  live.on('changed', ({ roomId }) => send({ kind: 'changed', roomId }));
  live.on('relay', ({ roomId }) => send({ kind: 'changed', roomId }));
  live.on('status', (status) => send({ kind: 'status', status }));
  live.on('warning', (message) => send({ kind: 'warning', message }));
  live.on('idols', ({ memberId }) => send({ kind: 'changed', roomId: null, memberId }));
  live.on('test', (status) => send({ kind: 'test', status }));
  const cloud = startCloudUplink(live);
  const uplinks = new Uplinks({ connections, destination: live.push.choice, cloud });
  live.push.startWidgetUplink(uplinks);
  const sendStatus = () => send({ kind: 'status', status: live.capture.status() });
  live.on('sync', sendStatus);
  // A first run that fails is repeated at the next tick.
  live.sync.startSync(uplinks.reports()).catch(() => undefined);
  const stopFollowing = connections.onReplaced(() => {
    live.push.companyChanged();
    live.sync.changeServer(uplinks.reports());
  });
  // Not awaited: TikTok may be slow, or out of reach.
  void live.giftTypes.refreshGiftList({ account: live.rooms.firstAccount(), lang: giftListLanguage(language) });

  const backup = new DailyBackup({
    profile: profileDir,
    busy: () => isOnAir(live, live.timers.now()),
    // The window then asks anew for what its live pages show.
    onDamage: sendStatus,
    version: packageVersion,
  });
  backup.start();

  const widgetPages = await startWidgetPages(live, (roomId) => send({ kind: 'changed', roomId }));

  const liveTarget = async (roomId: unknown) => (await assertNamedRoomOpen(connections.current, roomId)).id;
  const operations = liveOperations({
    live,
    widgetPages,
    liveTarget,
    publicLinks: (roomId) => publicLinks({ live, connections, cloud }, roomId),
    language,
    saveFile,
    documentsDir,
    losses: () => [
      ...fullDisk(join(profileDir, 'live', 'events')),
      ...live.ledger.faults(),
      ...losses(
        {
          connection: connections.unreadFile,
          addresses: connections.current.unreadAddresses,
          config: live.config.setAside,
          ledger: live.damagedLedger,
          imports: connections.current.imports.setAside,
          passwords: connections.current.roomVault.setAside,
          reports: damagedReports,
        },
        backup.dir,
      ),
    ],
  });
  const extras = extrasOperations({
    live,
    liveTarget,
    pickFiles,
    assertSelectedRoomOpen: () => assertSelectedRoomOpen(connections.current),
  });
  /** An MC who begins her live at once and closes the app soon after it, ended or only paused, would never get a backup. */
  const backedUp = <Answer>(answer: Answer): Answer => {
    // The status tells a failure.
    backup.run().catch(() => {});
    return answer;
  };
  return {
    operations: {
      ...operations,
      stop: () => backedUp(operations.stop()),
      end: async (id) => backedUp(await operations.end(id)),
      ...extras,
      ...formatOperations(live.formats, liveTarget),
      ...packOperations({ live, pickFiles, pickFolder }),
      ...publicWidgetOperations(live, cloud, liveTarget),
      backup: backupOperation(backup, shell),
    },
    async close() {
      backup.stop();
      stopFollowing();
      cloud?.close();
      // The ledger waits for nothing: Windows may be shutting down.
      const pagesClosed = widgetPages?.close().catch(() => {});
      live.close();
      await pagesClosed;
    },
  };
}

/** Without a free port the app goes on, and only OBS has no widgets from this PC. */
async function startWidgetPages(live: LiveService, onSources: (roomId: string) => void): Promise<OverlayServer | null> {
  let server: OverlayServer | null = null;
  try {
    server = new OverlayServer({ live, token: live.widgets.overlayToken(), onSources });
    await server.listen();
    return server;
  } catch (error) {
    console.error('Widget OBS:', errorMessage(error));
    await server?.close();
    return null;
  }
}
