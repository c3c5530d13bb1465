// What the player itself checks. It takes these from here, since the bundler keeps all that a file names: the index
// would bring the other eight hundred to every television.

export { TVPlaylistListResponseSchema, TVPlaylistMediaItemSchema } from './screens/playlistDelivery';
export { PriceTableResponseSchema } from './screens/priceTables';
export { HealthEventInputSchema, MediaMetricEventSchema } from './screens/reports';
export { ServerTimeResponseSchema } from './screens/serverTime';
