-- What happens around a document: approvals, signatures that come back, links that were opened.

-- ---------------------------------------------------------------- history

create function app.log_document(p_document_id uuid, p_action text, p_details jsonb default '{}', p_user_id uuid default auth.uid())
returns void language sql security definer set search_path = '' as $$
  insert into public.scrivana_activity (document_id, action, details, created_by)
  values (p_document_id, p_action, p_details, p_user_id)
$$;
revoke all on function app.log_document(uuid, text, jsonb, uuid) from public, anon, authenticated;

-- ---------------------------------------------------------------- approvals

-- A decision stands: whoever changes their mind is asked anew. What was decided on is the text as it is
-- stored then, or nobody could say what was approved.
create function app.decide_approval() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_revision integer;
begin
  if old.status <> 'pending' then
    raise exception 'This was decided already.' using errcode = 'PT409', detail = 'decided';
  end if;
  select content_revision into v_revision from public.scrivana_documents where id = new.document_id;
  if new.status <> 'pending' and new.content_revision is distinct from v_revision then
    raise exception 'The text has changed since you read it. Look at it once more, then decide.'
      using errcode = 'PT409', detail = 'text_changed';
  end if;
  new.decided_at := case when new.status <> 'pending' then now() end;
  return new;
end $$;
create trigger decide_approval before update on public.scrivana_approvals
  for each row execute function app.decide_approval();

-- The document's status follows: in review while someone is asked, approved once everyone agrees, and a
-- draft again when one doesn't.
create function app.follow_approvals() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_document_id constant uuid := coalesce(new.document_id, old.document_id);
  v_status text;
begin
  if tg_op = 'UPDATE' then
    perform app.log_document(v_document_id, new.status, jsonb_strip_nulls(jsonb_build_object('comment', new.comment)));
  elsif tg_op = 'INSERT' then
    perform app.log_document(v_document_id, 'approval_requested', jsonb_build_object('approver_id', new.approver_id));
  end if;
  -- Of each person the latest answer counts.
  select case
    when bool_or(status = 'rejected') then 'draft'
    when bool_or(status = 'pending') then 'in_review'
    else 'approved' end into v_status
  from (
    select distinct on (approver_id) status from public.scrivana_approvals
    where document_id = v_document_id order by approver_id, created_at desc, id
  ) latest;
  update public.scrivana_documents set status = coalesce(v_status, 'draft')
  where id = v_document_id and status in ('draft', 'in_review', 'approved') and status <> coalesce(v_status, 'draft');
  return null;
end $$;
create trigger follow_approvals after insert or update or delete on public.scrivana_approvals
  for each row execute function app.follow_approvals();

-- ---------------------------------------------------------------- signatures

create function app.follow_agreement() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_document record;
begin
  for v_document in
    update public.scrivana_documents set status = new.status
    where agreement_id = new.id and status <> new.status returning id
  loop
    perform app.log_document(v_document.id, case new.status when 'completed' then 'signed_by_all' else 'signature_declined' end);
  end loop;
  return null;
end $$;
create trigger follow_agreement after update of status on public.inkseal_documents for each row
  when (old.status is distinct from new.status and new.status in ('completed', 'declined'))
  execute function app.follow_agreement();

-- ---------------------------------------------------------------- links

alter table public.scrivana_share_links
  add column view_count integer not null default 0,
  add column last_viewed_at timestamptz;

-- Counts that a link was opened; who looks again within half an hour is still reading.
create function public.count_scrivana_view(p_link_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.scrivana_share_links set view_count = view_count + 1, last_viewed_at = now()
  where id = p_link_id and (last_viewed_at is null or last_viewed_at < now() - interval '30 minutes')
$$;
select app.offer('public.count_scrivana_view(uuid)', 'service_role');
revoke insert, update on public.scrivana_share_links from authenticated;
grant insert (document_id, email, can_download, expires_at) on public.scrivana_share_links to authenticated;
grant update (email, can_download, is_active, expires_at) on public.scrivana_share_links to authenticated;
