import { type NetworkStatus, useNetworkStatusStore } from '../../services/network/networkStatus';

export const useNetworkStatus = (): NetworkStatus => useNetworkStatusStore();
