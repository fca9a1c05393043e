-- A document can be the text of another app's record, such as a contract. Whoever may read the record reads its text, whoever may
-- change the record writes it, and it goes with the record. Scrivana's own lists leave it out.

-- Opens this for a table, with functions of its app:
--   p_opens    (ids, whether to change them): those of these records that are open to the caller
--   p_tells    (id): what the record says of its text, as JSON: title, is_personal, is_locked, its "variables" and, for a new
--              text, its "recipients". People can't change these in the text.
--   p_follows  (id): the text has changed
--   p_sends    (id, agreement): the text goes out to be signed. Refuses by an exception.
create or replace function app.hold_texts(
  p_table regclass, p_opens text, p_tells text, p_follows text default null, p_sends text default null
) returns void language plpgsql set search_path = '' as $$
declare v_table constant name := (select relname from pg_class where oid = p_table);
begin
  -- One that isn't there would refuse everything without a word.
  perform (function || parameters)::regprocedure from (values
    (p_opens, '(uuid[],boolean)'), (p_tells, '(uuid)'), (p_follows, '(uuid)'), (p_sends, '(uuid,uuid)')) f (function, parameters)
  where function is not null;
  insert into app.record_texts (record_table, opens, tells, follows, sends) values (v_table, p_opens, p_tells, p_follows, p_sends);
  execute format('create policy %I on public.scrivana_documents for select to authenticated
    using (record_table = %L and record_id in (select id from %s))', 'read ' || v_table, v_table, p_table);
  execute format('create policy %I on public.scrivana_documents for update to authenticated
    using (record_table = %L and record_id = any (%s(array[record_id], true)))', 'write ' || v_table, v_table, p_opens);
  execute format('create trigger remove_text after delete on %s referencing old table as gone
    for each statement execute function app.remove_record_texts()', p_table);
end $$;

create or replace function app.remove_record_texts() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.scrivana_documents where record_table = tg_table_name and record_id in (select id from gone);
  return null;
end $$;

-- Of these documents, which belong to records, those that are open to the caller, for functions that read past the row rules.
create or replace function app.open_texts(p_ids uuid[], p_write boolean) returns uuid[]
language plpgsql stable security definer set search_path = '' as $$
declare
  v record;
  v_open uuid[];
  v_all uuid[] := '{}';
begin
  for v in
    select r.opens, array_agg(d.record_id) as records from public.scrivana_documents d join app.record_texts r using (record_table)
    where d.id = any (p_ids) group by r.opens
  loop
    execute format('select %s($1, $2)', v.opens) into v_open using v.records, p_write;
    v_all := v_all || v_open;
  end loop;
  return array(select id from public.scrivana_documents where id = any (p_ids) and record_id = any (v_all));
end $$;

create or replace function app.record_says(p_table text, p_record_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v_says jsonb;
begin
  execute format('select %s($1)', (select tells from app.record_texts where record_table = p_table)) into v_says using p_record_id;
  return v_says;
end $$;

-- What stands in the record stands in its text, so that the two can't say different things. What is locked stays as it was signed.
create or replace function app.take_from_record() returns trigger language plpgsql security definer set search_path = '' as $$
declare
  v_says constant jsonb := app.record_says(new.record_table, new.record_id);
  v_values constant jsonb := coalesce(v_says -> 'variables', '{}');
begin
  if v_says is null then return new; end if;
  new.title := v_says ->> 'title';
  new.is_personal := coalesce((v_says ->> 'is_personal')::boolean, false);
  new.is_locked := coalesce((v_says ->> 'is_locked')::boolean, false);
  new.variables := case when tg_op = 'UPDATE' and new.is_locked then new.variables
    else new.variables - array(select jsonb_object_keys(v_values)) || jsonb_strip_nulls(v_values) end;
  return new;
end $$;

-- For the record's app, once the record says something else.
create or replace function app.refresh_texts(p_table text, p_ids uuid[]) returns void language sql security definer set search_path = '' as $$
  update public.scrivana_documents set variables = variables where record_table = p_table and record_id = any (p_ids)
$$;

create or replace function app.tell_record(p_document public.scrivana_documents, p_what text, p_agreement_id uuid default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_function constant text := (select to_jsonb(r) ->> p_what from app.record_texts r where record_table = p_document.record_table);
begin
  if v_function is null then return; end if;
  if p_what = 'sends' then execute format('select %s($1, $2)', v_function) using p_document.record_id, p_agreement_id;
  else execute format('select %s($1)', v_function) using p_document.record_id; end if;
end $$;

create or replace function app.follow_text() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.tell_record(new, 'follows');
  return null;
end $$;

-- The text of a record, begun if there is none and the caller may write one; null for readers of a record without one.
create or replace function public.open_record_text(p_table text, p_record_id uuid, p_content jsonb default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_open uuid[];
  v_workspace_id uuid;
  v_says jsonb;
begin
  select id into v_id from public.scrivana_documents where record_table = p_table and record_id = p_record_id;
  if v_id is not null then return v_id; end if;
  execute format('select %s(array[$1], true)', (select opens from app.record_texts where record_table = p_table)) into v_open using p_record_id;
  if not p_record_id = any (v_open) then return null; end if;
  v_says := app.record_says(p_table, p_record_id);
  -- What was signed without a text gets none afterwards.
  if (v_says ->> 'is_locked')::boolean then return null; end if;
  execute format('select workspace_id from public.%I where id = $1', p_table) into v_workspace_id using p_record_id;
  insert into public.scrivana_documents (workspace_id, record_table, record_id, content) values (v_workspace_id, p_table, p_record_id, p_content)
  -- Two windows may open it at once.
  on conflict (record_id, record_table) do nothing returning id into v_id;
  if v_id is null then return public.open_record_text(p_table, p_record_id); end if;
  if v_says -> 'recipients' <> '[]' then perform public.add_scrivana_recipients(v_id, v_says -> 'recipients'); end if;
  return v_id;
end $$;
select app.offer('public.open_record_text(text,uuid,jsonb)', 'authenticated');

-- A link to a record's text shows it as it stood on the day when it was shared: what was offered then is what the reader goes by.
create or replace function app.keep_shared_text() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into app.shared_texts (link_id, content, variables)
  select new.id, content, variables from public.scrivana_documents where id = new.document_id and record_id is not null;
  return null;
end $$;

create or replace function public.shared_text(p_link_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(t) from app.shared_texts t where link_id = p_link_id
$$;
select app.offer('public.shared_text(uuid)', 'service_role');
