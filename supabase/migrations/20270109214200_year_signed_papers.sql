-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.guard_agreement() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_is_signed boolean;
  v_is_admin boolean;
  v_paper text;
  -- Anyone who edits may file it, and an admin withdraw it or give it to someone else when a colleague is gone.
  v_open text[] := '{folder_id,tags,priority,updated_at}';
begin
  if tg_op = 'INSERT' then
    if new.owner_id <> auth.uid() then
      raise exception 'An agreement begins in the name of whoever makes it.' using errcode = '42501';
    end if;
    if new.status not in ('draft', 'sent', 'pending')
      or num_nonnulls(new.signed_file_url, new.completed_at, new.voided_at, new.sent_at) > 0 then
      raise exception 'An agreement begins as a draft.' using errcode = '42501';
    end if;
    return new;
  end if;
  v_is_signed := exists (
    select from public.inkseal_signers where document_id = old.id and status in ('signed', 'completed'));
  v_is_admin := old.workspace_id = any (app.my_workspaces('admin'));
  if tg_op = 'DELETE' then
    if app.is_held(old) then
      raise exception '“%” is under a legal hold and can’t be deleted.', old.title using errcode = '42501';
    elsif v_is_signed and not v_is_admin then
      raise exception 'Someone has signed this agreement. Only an admin can delete it.' using errcode = '42501';
    elsif app.is_on_its_way(old) and not v_is_admin and not app.is_own_agreement(old) then
      perform app.refuse_colleague(old);
    elsif old.status = 'completed' then
      select answer #>> '{}' into v_paper
      from app.ask('signed_paper', jsonb_build_object('id', old.id, 'custom_fields', old.custom_fields)) limit 1;
      if v_paper is not null then
        raise exception '“%” is the signed copy of %, which has no other. Delete that first.', old.title, v_paper
          using errcode = 'PT409', detail = 'signed_paper';
      end if;
    end if;
    return old;
  end if;
  if (app.is_on_its_way(old) or app.is_on_its_way(new)) and not app.is_own_agreement(old) then
    if v_is_admin and new.status in (old.status, 'voided') then
      v_open := v_open || '{owner_id,status,voided_at}';
    end if;
    if to_jsonb(new) - v_open is distinct from to_jsonb(old) - v_open then perform app.refuse_colleague(old); end if;
  end if;
  if new.document_type <> old.document_type and app.is_held(old) and not app.is_held(new) then
    raise exception '“%” is under a legal hold and keeps its type.', old.title using errcode = '42501';
  end if;
  if new.status = 'voided' and old.status <> 'voided' then new.voided_at := now(); end if;
  if (new.signed_file_url, new.completed_at, new.sent_at, new.workspace_id)
      is distinct from (old.signed_file_url, old.completed_at, old.sent_at, old.workspace_id)
    or new.voided_at is distinct from old.voided_at and new.status is not distinct from old.status
    or new.status <> old.status and not (
      old.status in ('draft', 'sent', 'pending') and new.status in ('sent', 'pending', 'voided')
      or old.status in ('in_progress', 'expired') and new.status = 'voided') then
    raise exception 'Only signing changes how far an agreement is signed.' using errcode = '42501';
  end if;
  if old.status <> 'draft' and (new.file_url, new.file_name, new.page_count)
      is distinct from (old.file_url, old.file_name, old.page_count) then
    raise exception 'This agreement was sent: its file stays as the signers saw it.' using errcode = '42501';
  end if;
  -- More time opens an expired agreement again.
  if old.status = 'expired' and new.status = 'expired' and new.expires_at is distinct from old.expires_at
    and coalesce(new.expires_at > now(), true) then
    new.status := case when v_is_signed then 'in_progress' else 'pending' end;
  end if;
  if v_is_signed and (new.title, new.signing_order) is distinct from (old.title, old.signing_order) then
    raise exception 'Someone has signed this agreement: it stays as it is.' using errcode = '42501';
  end if;
  return new;
end $$;

create or replace function app.juriva_signed_paper(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select '"a document in Juriva"'::jsonb from public.juriva_documents where agreement_id = (p_about ->> 'id')::uuid limit 1
$$;

create or replace function app.pactora_signed_paper(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select '"a contract in Pactora"'::jsonb from public.pactora_contracts
  where agreement_id = (p_about ->> 'id')::uuid and execution_date is not null limit 1
$$;

create or replace function app.scrivana_signed_paper(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select '"a document in Scrivana"'::jsonb from public.scrivana_documents
  where agreement_id = (p_about ->> 'id')::uuid and record_id is null limit 1
$$;

create or replace function app.sharewick_signed_paper(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select case
    when exists (select from public.sharewick_documents
      where id = app.as_id(origin ->> 'sharewick_document_id') and tags @> array['esign:inkseal:' || (p_about ->> 'id')])
      then '"a document in Sharewick"'::jsonb
    when exists (select from public.sharewick_option_grants where id = app.as_id(origin ->> 'grant_id')) then '"a grant in Sharewick"'
    when exists (select from public.sharewick_board_consents where id = app.as_id(origin ->> 'consent_id')) then '"a board consent in Sharewick"' end
  from (select p_about #> '{custom_fields,sharewick}' as origin) o
$$;

create or replace function app.sharewick_withdraw_agreements() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.inkseal_documents a set status = 'voided' from public.sharewick_companies c
  where c.id = old.company_id and a.workspace_id = c.workspace_id and a.status in ('sent', 'pending', 'in_progress')
    and a.custom_fields #>> array['sharewick', tg_argv[0]] = old.id::text;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.answer('signed_paper', 'pactora', 'app.pactora_signed_paper'),
  app.answer('signed_paper', 'scrivana', 'app.scrivana_signed_paper'),
  app.answer('signed_paper', 'juriva', 'app.juriva_signed_paper'),
  app.answer('signed_paper', 'sharewick', 'app.sharewick_signed_paper');

create trigger withdraw_agreements after delete on public.sharewick_documents for each row
  when (old.status = 'pending_signature') execute function app.sharewick_withdraw_agreements('sharewick_document_id');
create trigger withdraw_agreements after delete on public.sharewick_board_consents for each row
  execute function app.sharewick_withdraw_agreements('consent_id');
create trigger withdraw_agreements_of_deleted after delete on public.sharewick_option_grants for each row
  execute function app.sharewick_withdraw_agreements('grant_id');
create trigger withdraw_agreements after update of status, archived_at on public.sharewick_option_grants for each row
  when (new.status in ('cancelled', 'canceled', 'declined', 'expired') and old.status <> new.status
    or new.archived_at is not null and old.archived_at is null)
  execute function app.sharewick_withdraw_agreements('grant_id');
