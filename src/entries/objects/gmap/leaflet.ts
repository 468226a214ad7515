import '../../../client/wrappers/map/leaflet.ts';
