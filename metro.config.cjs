const path = require('node:path');
const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);

// What the simulated television stores and what a build writes change while the bundler runs; neither is source.
config.resolver.blockList = ['.simulator', 'dist'].map(
  (folder) => new RegExp(`^${(path.join(__dirname, folder) + path.sep).replace(/[^\w/]/g, '\\$&')}`),
);

module.exports = config;
