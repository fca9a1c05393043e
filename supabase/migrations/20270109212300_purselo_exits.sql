-- A return is worked out up to the day on which a holding was sold.
alter table public.purselo_holdings add column exited_on date;
