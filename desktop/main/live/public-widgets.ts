/*
 * Lets the main process choose and show the server that a room's widgets come from, and starts the
 * cloud uplink behind that choice. The uplink, or null, is handed to both the operations and the
 * page data: the first drop its rooms or rotate a link, the second reads its status. It reports
 * back through the push side of the live service, which also holds the choice.
 */
import { errorMessage } from '../../../common/error-message.ts';
import type { WidgetLinks } from '../../../common/live/live.ts';
import { quietly } from '../../../common/quietly.ts';
import type { LiveService } from '../../live/live-service.ts';
import { cloudWidgetAddress } from '../../live/outside-addresses.ts';
import { readCloudCredentials } from '../../live/widgets/cloud/cloud-credentials.ts';
import { CloudUplink } from '../../live/widgets/cloud/cloud-uplink.ts';
import type { Connections } from '../connection/connections.ts';
import type { LiveOperations } from '../operations.ts';

export type PublicLinks = Omit<WidgetLinks, 'widgetSources' | 'overlayUrl'>;

interface PublicWidgetParts {
  live: LiveService;
  connections: Connections;
  /** Null unless this PC knows a cloud widget service. */
  cloud: CloudUplink | null;
}

/** The choice of the server that shows the widgets to LIVE Studio. */
export function publicWidgetOperations(
  { push }: LiveService,
  cloud: CloudUplink | null,
  liveTarget: (roomId: unknown) => Promise<string>,
) {
  return {
    setWidgetRelay(value) {
      const view = push.setWidgetRelay(value);
      // The choice is read after the new value is set, so that rooms in the cloud are dropped when
      // the choice has moved away from it.
      if (!push.choice.widgetCloud()) cloud?.dropRooms();
      return view;
    },
    async widgetCloud(id, action) {
      const roomId = await liveTarget(id);
      if (!cloud || !push.choice.widgetCloud()) throw new Error('Chưa dùng widget đám mây.');
      if (action !== 'rotate') throw new Error('Thao tác widget đám mây không hợp lệ.');
      // The rotated address goes straight to the push side, so that the links shown afterwards are
      // the new ones.
      return push.setWidgetUrl(roomId, await cloud.rotate(roomId));
    },
  } satisfies Partial<LiveOperations>;
}

/** What the live pages show of a room's link for LIVE Studio. */
export function publicLinks({ live: { push }, connections, cloud }: PublicWidgetParts, roomId: string): PublicLinks {
  const libraryMode = connections.summary().mode;
  // A PC in company mode has a server even if no origin is chosen, just as the uplinks fall back
  // to the company.
  const hasServer = push.choice.origin() !== '' || libraryMode === 'company';
  return {
    libraryMode,
    publicOverlayUrl: hasServer ? push.choice.widgetUrl(roomId) : null,
    widgetCloud: cloud?.status(roomId) ?? null,
    cloudWidget: cloud && { available: true },
    widgetSync: push.widgetState(roomId),
    widgetRelay: push.choice.widgetRelay(),
  };
}

/** Null when the environment names no cloud widget service, or none that can be used. */
export function startCloudUplink({ rooms, push }: LiveService): CloudUplink | null {
  try {
    const base = cloudWidgetAddress();
    if (!base) return null;
    // An empty variable counts as one that isn't set.
    const credentials = readCloudCredentials(process.env.CLOUD_WIDGET_CREDENTIALS || undefined);
    return new CloudUplink({
      base,
      // A room without an account is looked up by its own id.
      auth: (roomId) => quietly(() => credentials.get(rooms.roomConfig(roomId).account || roomId)) ?? null,
      onReady: (roomId) => push.serverReady(roomId),
      onLost: (roomId) => push.serverLost(roomId),
    });
  } catch (error) {
    console.error('Widget đám mây:', errorMessage(error));
    return null;
  }
}
