import { definePage } from '../Page';
import { describeService } from './describeService';
import { carryOut, OrderSchema } from './orders';

/** What a newcomer needs first: pair a television, have it play, change something, make the service fail. */
export const homePage = definePage({
  title: 'Painel',
  describe: ({ service }) => describeService(service),
  orders: OrderSchema,
  carryOut: ({ service }, order) => carryOut(service, order),
});
