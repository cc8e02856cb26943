// Empty here: the development backend answers this address itself and tells where its two origins are.
