-- Customers of somebody whose account is deleted still reach whoever looks after them now: their name keeps whose it was.
alter table app.booking_names drop constraint booking_names_user_id_fkey;
