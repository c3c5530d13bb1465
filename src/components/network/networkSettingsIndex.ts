export { default as CurrentConnectionCard } from './CurrentConnectionCard';
export { default as NetworkListScreen } from './NetworkListScreen';
export { default as NetworkSettingsModal, default } from './NetworkSettingsModal';
export { default as PasswordDialog } from './PasswordDialog';
export { default as SignalStrengthIcon } from './SignalStrengthIcon';
