-- Stored files, and the tables whose changes open pages hear of at once.

-- ---------------------------------------------------------------- files

-- The object store behind s3-presign. No rule lets anyone in directly: a signed address does.
insert into storage.buckets (id, name, public, file_size_limit) values
  ('orvane-hub', 'orvane-hub', false, 1073741824),
  ('orvane-storage', 'orvane-storage', false, 1073741824);

create function app.my_folders(p_kind text, p_least text) returns text[]
language sql stable set search_path = '' as $$
  select case p_kind
    when 'person' then array[auth.uid()::text]
    when 'workspace' then app.my_workspaces(p_least)::text[]
  end
$$;

-- A bucket for calls of the client library. The first folder of every path says whose it is: a
-- workspace's (members read, editors write) or a person's own. A public bucket is read by anyone
-- who knows the address.
create function app.offer_bucket(p_bucket text, p_kind text, p_public boolean default false) returns void
language plpgsql set search_path = '' as $$
declare
  v record;
begin
  insert into storage.buckets (id, name, public) values (p_bucket, p_bucket, p_public);
  for v in select * from (values
    ('select', 'using', 'viewer'), ('insert', 'with check', 'editor'),
    ('update', 'using', 'editor'), ('delete', 'using', 'editor')
  ) as t (event, clause, least)
  loop
    execute format(
      'create policy %I on storage.objects for %s to authenticated %s (
        bucket_id = %L and split_part(name, ''/'', 1) = any ((select app.my_folders(%L, %L))::text[]))',
      p_bucket || ' ' || v.event, v.event, v.clause, p_bucket, p_kind, v.least
    );
  end loop;
end $$;

select app.offer_bucket('avatars', 'person', true);
select app.offer_bucket('inkseal-documents', 'workspace');

-- ---------------------------------------------------------------- changes

-- From here on, open pages hear of the table's changes, each reader of the rows they may read.
create function app.announce(variadic p_tables regclass[]) returns void language plpgsql set search_path = '' as $$
declare v_table regclass;
begin
  foreach v_table in array p_tables loop
    execute format('alter publication supabase_realtime add table %s', v_table);
  end loop;
end $$;

select app.announce(
  'public.workspace_members', 'public.workspace_invitations',
  'public.sharewick_companies', 'public.sharewick_settings', 'public.sharewick_share_classes',
  'public.sharewick_shareholders', 'public.sharewick_funding_rounds', 'public.sharewick_option_grants',
  'public.sharewick_transactions', 'public.sharewick_vesting_events', 'public.sharewick_safes',
  'public.sharewick_warrants', 'public.sharewick_board_seats', 'public.sharewick_snapshots',
  'public.sharewick_documents', 'public.sharewick_notifications', 'public.sharewick_audit_log'
);

-- A private channel with a workspace's id in its name is for the members of that workspace.
create function app.topic_workspace() returns uuid language sql stable set search_path = '' as $$
  select substring(realtime.topic() from '[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}')::uuid
$$;
create policy members_hear on realtime.messages for select to authenticated
  using ((select app.topic_workspace()) = any ((select app.my_workspaces())::uuid[]));
create policy members_speak on realtime.messages for insert to authenticated
  with check ((select app.topic_workspace()) = any ((select app.my_workspaces())::uuid[]));
