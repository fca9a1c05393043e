-- A document is approved by a colleague who can read it, and not by whoever asks for the approval.
create policy asks_colleague on public.scrivana_approvals as restrictive for insert to authenticated
  with check (approver_id <> (select auth.uid()) and exists (
    select from public.scrivana_documents d join public.workspace_members m using (workspace_id)
    where d.id = document_id and m.user_id = approver_id and m.role <> 'guest'));
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.end_higher_invitations() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.workspace_invitations
  where workspace_id = new.workspace_id and invited_by = new.user_id and accepted_at is null
    and app.role_rank(role) > app.role_rank(new.role);
  return null;
end $$;

create or replace function public.search_pages(p_workspace_id uuid, p_words text[])
returns table (id uuid, title text, icon text, excerpt text)
language sql stable set search_path = '' as $$
  select p.id, p.title, p.icon, app.excerpt(p.search_text, words)
  -- Of a whole passage that somebody pasted, the first words find it, and nobody else waits for the rest.
  from public.pages p, (select p_words[:20] offset 0) sought (words)
  where p.workspace_id = p_workspace_id and p.deleted_at is null and p.title <> '__gridmere_databases__'
    and app.has_words(concat_ws(' ', p.title, p.search_text), words)
  order by app.has_words(p.title, words) desc, p.updated_at desc, p.id limit 20
$$;

select app.offer('public.search_pages(uuid,text[])', 'authenticated');

create or replace function app.sought_form(p_word text) returns text language sql immutable set search_path = '' as $$
  select app.search_form(substr(written, 2, length(written) - 2)) from cast(to_json(p_word) as text) written
$$;

create or replace function app.place_of(p_word text, p_texts text) returns integer
language sql immutable set search_path = '' as $$
  select position(app.sought_form(p_word) in app.search_form(p_texts))
$$;

create or replace function app.has_words(p_texts text, p_words text[]) returns boolean
language sql immutable set search_path = '' as $$
  select coalesce(bool_and(position(app.sought_form(word) in t.texts) > 0), false)
  from (select app.search_form(p_texts) as texts offset 0) t cross join unnest(p_words) word
$$;

create or replace function app.close_copy(p_copy_id uuid, p_document_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.scrivana_documents c set was_sent = true from public.scrivana_documents d
  where c.id = p_copy_id and d.id = p_document_id and d.was_sent
$$;

grant execute on function app.close_copy(uuid, uuid) to authenticated;

create or replace function public.copy_scrivana_document(p_document_id uuid) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_copy uuid;
  v_content text;
  v_recipients jsonb;
  v_recipient jsonb;
begin
  select content::text into v_content from public.scrivana_documents where id = p_document_id;
  insert into public.scrivana_documents
    (workspace_id, folder_id, title, category, word_count, variables, page_size, margin_size, watermark)
  select workspace_id, folder_id, coalesce(nullif(title, ''), 'Untitled Document') || ' (Copy)', category, word_count,
    variables, page_size, margin_size, watermark
  from public.scrivana_documents where id = p_document_id returning id into v_copy;
  if v_copy is null then
    raise exception 'This document no longer exists.' using errcode = '42501';
  end if;
  perform app.close_copy(v_copy, p_document_id);
  select jsonb_agg(to_jsonb(r) || jsonb_build_object('id', gen_random_uuid(), 'copied_id', id) order by created_at, id)
  into v_recipients from public.scrivana_recipients r where document_id = p_document_id;
  if v_recipients is not null then perform public.add_scrivana_recipients(v_copy, v_recipients); end if;
  for v_recipient in select jsonb_array_elements(v_recipients) loop
    v_content := replace(v_content, v_recipient ->> 'copied_id', v_recipient ->> 'id');
  end loop;
  update public.scrivana_documents set content = v_content::jsonb where id = v_copy;
  return v_copy;
end $$;

select app.offer('public.copy_scrivana_document(uuid)', 'authenticated');

create or replace function public.search_documents(p_workspace_id uuid, p_words text[])
returns table (id uuid, title text, excerpt text)
language sql stable set search_path = '' as $$
  select d.id, d.title, app.excerpt(d.search_text, words)
  from public.scrivana_documents d, (select p_words[:20] offset 0) sought (words)
  where d.workspace_id = p_workspace_id
    and app.has_words(concat_ws(' ', d.title, d.search_text), words)
  order by app.has_words(d.title, words) desc, d.updated_at desc, d.id limit 20
$$;

select app.offer('public.search_documents(uuid,text[])', 'authenticated');

create or replace function public.documents_with(p_workspace_id uuid, p_words text[]) returns setof uuid
language sql stable set search_path = '' as $$
  select id from public.scrivana_documents, (select p_words[:20] offset 0) sought (words)
  where workspace_id = p_workspace_id and app.has_words(search_text, words)
  order by updated_at desc, id
$$;

select app.offer('public.documents_with(uuid,text[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger end_higher_invitations after update of role on public.workspace_members for each row
  when (app.role_rank(new.role) < app.role_rank(old.role)) execute function app.end_higher_invitations();
