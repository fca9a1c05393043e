-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function open_patternly_link(uuid);

create or replace function public.assistra_take_form(p_link_id uuid, p_form jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_outside_links;
  v_ticket public.assistra_tickets;
begin
  select * into v from public.assistra_outside_links where id = p_link_id and kind in ('desk', 'ticket');
  if v.kind = 'ticket' then
    select * into v_ticket from public.assistra_tickets where id = v.ticket_id for update;
    -- Where the reply got lost on the way, people press "Send" again.
    if (select sender_type = 'customer' and body = trim(p_form ->> 'text', E' \r\n\t') and created_at > now() - interval '1 hour'
        from public.assistra_messages where ticket_id = v_ticket.id order by created_at desc, id limit 1) then return; end if;
    perform app.assistra_receive(v_ticket, jsonb_build_object('text', p_form -> 'text'));
  elsif v.kind = 'desk' then
    if exists (
      select from public.assistra_tickets t join public.assistra_contacts c on c.id = t.contact_id
      where t.workspace_id = v.workspace_id and t.channel = 'form' and t.created_at > now() - interval '1 hour'
        and lower(c.email) = lower(trim(p_form ->> 'email'))
        and t.subject = left(trim(p_form ->> 'subject'), 500) and t.description = left(p_form ->> 'text', 20000)
    ) then return; end if;
    v_ticket := app.assistra_open_ticket(v.workspace_id, jsonb_build_object(
      'subject', p_form -> 'subject', 'description', p_form -> 'text', 'channel', 'form',
      'contact', jsonb_build_object('email', p_form -> 'email', 'name', p_form -> 'name')));
    perform app.assistra_receive(v_ticket, p_form - 'mail_id' - 'digest' - 'files' - 'earlier' - 'is_automatic');
  end if;
end $$;

select app.offer('public.assistra_take_form(uuid,jsonb)', 'service_role');

create or replace function public.shared_recording(p_link_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', r.title, 'company', app.company_name(r.workspace_id), 'recorded_at', r.recorded_at, 'duration_seconds', r.duration_seconds, 'mime_type', r.mime_type,
    'path', r.workspace_id || '/gatheron/' || r.file_url,
    'segments', case l.permission_level when 'view' then (
      select coalesce(jsonb_agg(jsonb_build_object('speaker', s.speaker, 'start_time', s.start_time, 'text', s.text) order by s.position), '[]')
      from public.gatheron_segments s join public.gatheron_transcripts t on t.id = s.transcript_id where t.recording_id = r.id) else '[]' end)
  from public.gatheron_shared_recordings l join public.gatheron_recordings r on r.id = l.recording_id
  where l.id = p_link_id and l.is_public and r.deleted_at is null
$$;

select app.offer('public.shared_recording(uuid)', 'service_role');

create or replace function public.juriva_client_writes(p_link_id uuid, p_thread_id uuid, p_body text) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_link public.juriva_client_links;
  v_thread public.juriva_threads;
  v_matter public.juriva_matters;
begin
  select * into v_link from public.juriva_client_links where id = p_link_id and is_active;
  select * into v_matter from public.juriva_matters where id = v_link.matter_id;
  if v_matter.id is null then return false; end if;
  -- Where the reply got lost on the way, people press "Send" again.
  if exists (
    select from public.juriva_threads t join public.juriva_messages m on m.thread_id = t.id and m.created_at = t.last_at
    where t.matter_id = v_matter.id and t.channel = 'client' and t.recipient_email = v_link.email and t.id = coalesce(p_thread_id, t.id)
      and m.sender_id is null and m.body = trim(p_body, E' \r\n\t') and m.created_at > now() - interval '1 hour'
  ) then return true; end if;
  if p_thread_id is null then
    insert into public.juriva_threads (workspace_id, matter_id, subject, channel, recipient_name, recipient_email, participants)
    values (v_link.workspace_id, v_link.matter_id, left(regexp_replace(trim(p_body), '\s+', ' ', 'g'), 80), 'client', v_link.name, v_link.email,
      array_remove(array[v_matter.responsible_id, v_link.created_by], null)) returning * into v_thread;
  else
    select * into v_thread from public.juriva_threads
    where id = p_thread_id and matter_id = v_link.matter_id and channel = 'client' and recipient_email = v_link.email for update;
    if v_thread.id is null then return false; end if;
  end if;
  perform app.juriva_add_message(v_thread, jsonb_build_object('sender_name', coalesce(v_link.name, v_link.email), 'sender_email', v_link.email, 'body', p_body));
  return true;
end $$;

select app.offer('public.juriva_client_writes(uuid,uuid,text)', 'service_role');

create or replace function public.open_patternly_link(p_link_id uuid, p_is_filled_in boolean default false) returns jsonb language sql stable security definer set search_path = '' as $$
  select app.patternly_facts(t) || jsonb_build_object('notation', w.notation, 'workspace', w.name,
    'currency', app.people_currency(w.id))
  from public.patternly_public_links l join public.patternly_templates t on t.id = l.template_id join public.workspaces w on w.id = l.workspace_id
  where l.id = p_link_id and l.is_active and coalesce(l.expires_at > now(), true) and (p_is_filled_in or coalesce(l.use_count < l.max_uses, true))
$$;

select app.offer('public.open_patternly_link(uuid,boolean)', 'service_role');

create or replace function public.use_patternly_link(p_link_id uuid, p_name text, p_email text, p_visitor text, p_document jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_public_links;
  v_document_id uuid;
begin
  if not app.let_visitor('patternly ' || p_link_id, p_visitor, 60) then
    raise exception 'Very many documents come from one place.' using errcode = 'PT429';
  end if;
  -- Where the reply got lost on the way, people press the button again: it is the same document, and one use.
  select s.generated_document_id into v_document_id from public.patternly_public_link_submissions s
  join public.patternly_generated_documents d on d.id = s.generated_document_id
  where s.link_id = p_link_id and s.created_at > now() - interval '1 hour' and d.context_values = p_document -> 'values' and d.body_text = p_document ->> 'text'
    and (s.submitter_name, s.submitter_email) is not distinct from (nullif(trim(p_name), ''), nullif(trim(p_email), '')) limit 1;
  if v_document_id is not null then return v_document_id; end if;
  update public.patternly_public_links set use_count = use_count + 1
  where id = p_link_id and is_active and coalesce(expires_at > now(), true) and coalesce(use_count < max_uses, true) returning * into v;
  if v.id is null then return null; end if;
  insert into public.patternly_generated_documents (workspace_id, template_id, template_version, template_title, title, language, jurisdiction_codes,
    body_tiptap, body_text, context_values, output_format, is_personal, signature_required, signature_parties, created_by)
  select v.workspace_id, t.id, t.version, t.title, left(p_document ->> 'title', 500), t.primary_language, t.jurisdiction_codes, p_document -> 'body',
    p_document ->> 'text', p_document -> 'values', v.output_format, t.is_personal, jsonb_array_length(app.list(p_document -> 'parties')) > 0,
    app.list(p_document -> 'parties'), null
  from public.patternly_templates t where t.id = v.template_id returning id into v_document_id;
  insert into public.patternly_public_link_submissions (link_id, submitter_name, submitter_email, status, generated_document_id)
  values (v.id, nullif(trim(p_name), ''), nullif(trim(p_email), ''), 'completed', v_document_id);
  perform app.happened(v, 'used', array[v.created_by], jsonb_build_object('by', coalesce(nullif(trim(p_name), ''), nullif(trim(p_email), ''), 'A visitor'),
    'notice', 'Somebody has filled in your template'));
  return v_document_id;
end $$;

select app.offer('public.use_patternly_link(uuid,text,text,text,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
