-- The papers of matters. Their texts are Scrivana's, and go out to be signed from there.

create or replace function app.open_matter_papers(p_ids uuid[], p_write boolean) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.juriva_documents where id = any (p_ids) and workspace_id = any (app.my_agreement_workspaces())
$$;

create or replace function app.juriva_text(p_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'title', d.title,
    'is_locked', exists (select from public.inkseal_documents where id = d.agreement_id and status <> all ('{declined,voided,expired}')),
    'variables', jsonb_build_object('matter', m.title, 'matter_number', m.matter_number, 'client', nullif(m.client, ''),
      'opposing_party', (select name from public.juriva_parties where matter_id = m.id and role = 'opposing' order by position, created_at, id limit 1),
      'attorney', app.person_label(m.responsible_id)),
    'recipients', '[]'::jsonb)
  from public.juriva_documents d left join public.juriva_matters m on m.id = d.matter_id where d.id = p_id
$$;

create or replace function app.juriva_follow_text(p_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.juriva_documents set updated_at = now() where id = p_id
$$;

create or replace function app.juriva_let_out(p_id uuid, p_agreement_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.juriva_documents set agreement_id = p_agreement_id where id = p_id
$$;

create or replace function app.juriva_tell_of_document() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif tg_op = 'DELETE' then
    if exists (select from public.workspaces where id = old.workspace_id) then perform app.happened(old, 'deleted'); end if;
  else
    if new.agreement_id is distinct from old.agreement_id and new.agreement_id is not null then perform app.happened(new, 'sent_to_sign'); end if;
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title', 'status', 'document_type'));
    if new.title <> old.title or new.matter_id is distinct from old.matter_id then perform app.refresh_texts('juriva_documents', array[new.id]); end if;
  end if;
  return null;
end $$;

-- Which version each text is at, and how long ago somebody wrote in it.
create or replace function public.juriva_document_versions(p_ids uuid[]) returns table (document_id uuid, text_id uuid, version int)
language sql stable set search_path = '' as $$
  select d.record_id, d.id, coalesce((select max(version_number) from public.scrivana_versions v where v.document_id = d.id), 1)
  from public.scrivana_documents d where record_table = 'juriva_documents' and record_id = any (p_ids[:500])
$$;
select app.offer('public.juriva_document_versions(uuid[])', 'authenticated');

create or replace function app.juriva_signed_papers(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_object_agg(agreement_id, 'a document in Juriva') from public.juriva_documents where agreement_id = any (app.asked_ids(p_about -> 'agreements'))
$$;
