export const usualScopes = ['r_basicprofile', 'r_emailaddress'];
