import '../../../client/wrappers/map/gmap.ts';
