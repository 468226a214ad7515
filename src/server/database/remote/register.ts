import { processServices } from '../../core/services.ts';
import { Database } from '../database.ts';
import { RemoteDriver } from './driver.ts';

/** Lets databases be reached through connectors. */

Database.remote = {
  async connect(database) {
    const driver = new RemoteDriver(database);
    await driver.connect();
    return driver;
  },
  ping: (database) => new RemoteDriver(database).ping(),
};
processServices.databases = RemoteDriver;
