alter table public.postara_folders
  -- The mail over which its server ended the connection, and how often.
  add column stuck_uid bigint,
  add column stuck_tries int not null default 0;
