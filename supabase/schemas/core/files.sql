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

-- Whether the caller may read (or change) stored files, each named by its whole path. Those of a company
-- lie in a folder of its own and follow its levels; others of the equity product are for those whom no
-- company holds back. A file that a document names is never replaced or removed.
create or replace function app.may_use_equity_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  with files as (
    select path, split_part(path, '/', 1) as workspace, split_part(path, '/', 3) as folder
    from unnest(p_paths) path where split_part(path, '/', 2) = 'sharewick'
  ), companies as (
    select id::text, workspace_id::text, id = any ((select app.my_companies('records', p_write))::uuid[]) as is_open
    from public.sharewick_companies where workspace_id::text in (select workspace from files)
  )
  select not exists (
    select from files f join companies c on c.workspace_id = f.workspace
    where not c.is_open and (f.folder = c.id or f.folder not in (select id from companies))
  ) and not (p_write and exists (
    select from files f join public.sharewick_documents d on d.company_id::text = f.folder
    where split_part(split_part(d.file_url, '?', 1), f.workspace || '/sharewick/', 2)
      = substr(f.path, length(f.workspace) + 12)
  ))
$$;
revoke all on function app.may_use_equity_files(text[],boolean) from public, anon, authenticated, service_role;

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

-- Whoever may only look changes no file of a company, and the documents of an entry are for those who see
-- or change entries: they are what a posted amount is proved by.
create or replace function app.may_use_journal_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path
    cross join lateral (select string_to_array(path, '/') as parts) p
    where parts[2] = 'fiscora' and not case
      when parts[3] = 'journals' then exists (
        select from public.ledgra_journal_entries e join public.ledgra_companies c on c.id = e.company_id
        where e.id::text = parts[4] and c.workspace_id::text = parts[1]
          and c.id = any (app.my_finance_companies(case when p_write then 'accounting.edit' else 'accounting.view' end)))
      when p_write then exists (
        select from public.ledgra_companies c
        where c.workspace_id::text = parts[1] and public.ledgra_user_role(c.id) <> 'ledgra_viewer'
          and (c.id::text = any (parts) or not exists (
            select from public.ledgra_companies named where named.workspace_id = c.workspace_id and named.id::text = any (parts))))
      else true end)
$$;

-- Where the file at an address lies in the suite's own store, read exactly as storedPath.ts reads it: an address
-- that the two read differently would be judged by one file and open another.
create or replace function app.stored_path(p_address text) returns text language sql immutable set search_path = '' as $$
  select coalesce(found[1], found[2])
  from regexp_match(p_address, '/(?:orvane-hub|orvane-storage)/([^?#]+)|//(?:orvane-hub|orvane-storage)\.[^/]+/([^?#]+)') found
$$;

create or replace function app.may_use_files_but_loans(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  select app.may_use_equity_files(p_paths, p_write) and app.may_use_finance_files(p_paths) and app.may_use_entry_files(p_paths, p_write)
    and app.may_use_receipts(p_paths, p_write)
$$;
revoke all on function app.may_use_files_but_loans(text[],boolean) from public, anon, authenticated, service_role;

create or replace function public.may_use_files(p_paths text[], p_write boolean default false) returns boolean
language sql stable security definer set search_path = '' as $$
  select app.may_use_files_but_loans(p_paths, p_write) and app.may_use_loan_files(p_paths, p_write)
$$;
select app.offer('public.may_use_files(text[],boolean)', 'authenticated');
