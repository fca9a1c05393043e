create or replace function app.my_folders(p_kind text, p_least text) returns text[]
language sql stable set search_path = '' as $$
  select case p_kind
    when 'person' then array[auth.uid()::text]
    when 'workspace' then app.my_workspaces(p_least)::text[]
  end
$$;

-- A bucket for calls of the client library. The first folder of every path says whose it is: a
-- workspace's (members read, editors write) or a person's own. A public bucket is read by anyone
-- who knows the address.
create or replace function app.offer_bucket(p_bucket text, p_kind text, p_public boolean default false) returns void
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

-- The backend opens the file of an agreement for its signers, and that of a document for its holder,
-- past the rules of the file itself. So nobody files what isn't theirs to open.
create or replace function app.is_own_agreement_file(p_workspace_id uuid, p_address text) returns boolean
language sql immutable set search_path = '' as $$
  select path = '' or starts_with(path, p_workspace_id || '/')
    -- A step out of the folder, in any of the ways that an address can write it.
    and path !~* '[[:cntrl:]]|(^|[/\\])(\.|%2e){1,2}([/\\?#]|$)'
  from split_part(p_address, '/inkseal-documents/', 2) path
$$;

-- The files that a document shows, as the editor stores them: by three attributes, or by an address alone.
create or replace function app.files_in(p_document jsonb) returns setof text
language sql immutable set search_path = '' as $$
  with files as (
    select coalesce(
      (attrs ->> 'data-s3-workspace') || '/' || (attrs ->> 'data-s3-app') || '/' || (attrs ->> 'data-s3-key'),
      substring(coalesce(attrs ->> 'src', attrs ->> 'url') from '[0-9a-f-]{36}/(?:editor|jotwell)/[^?#]+')) as path
    from jsonb_path_query(p_document, '$.**.attrs') attrs
    where jsonb_typeof(attrs) = 'object'
  )
  select distinct path from files where path ~ '^[^/]+/(editor/(images|videos|audio)|jotwell)/' and length(path) <= 1000
$$;

-- Where the file at an address lies in the suite's own store, read exactly as storedPath.ts reads it: an address
-- that the two read differently would be judged by one file and open another.
create or replace function app.stored_path(p_address text) returns text language sql immutable set search_path = '' as $$
  select coalesce(found[1], found[2])
  from regexp_match(p_address, '/(?:orvane-hub|orvane-storage)/([^?#]+)|//(?:orvane-hub|orvane-storage)\.[^/]+/([^?#]+)') found
$$;

-- Whether the caller may read (or change) stored files, each named by its whole path: each app says so for its own.
create or replace function public.may_use_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  select app.may_use_equity_files(p_paths, p_write) and app.may_use_finance_files(p_paths) and app.may_use_entry_files(p_paths, p_write)
    and app.may_use_receipts(p_paths, p_write) and app.may_use_loan_files(p_paths, p_write)
$$;
select app.offer('public.may_use_files(text[],boolean)', 'authenticated');
